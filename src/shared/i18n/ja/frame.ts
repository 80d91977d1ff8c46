// What the window says when no desktop draws around it.
export const frame = {
  files: 'ファイルを選ぶ',
  folder: 'フォルダ',
  open: '開く',
  elsewhere: 'Vantrel は別のウィンドウで開いています。',
  useHere: 'ここで使う',
  ended: 'Vantrel は終了しました。このウィンドウは閉じてかまいません。',
}
