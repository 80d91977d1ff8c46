import { currentLocale, type Locale } from '../../shared/i18n'

const ja = {
  files: 'ファイルを選ぶ',
  folder: 'フォルダ',
  open: '開く',
  elsewhere: 'Vantrel は別のウィンドウで開いています。',
  useHere: 'ここで使う',
  noKey: 'Vantrel が起動時に表示した「Window:」のアドレスで開いてください。',
  ended: 'Vantrel は終了しました。このウィンドウは閉じてかまいません。',
}

const en: typeof ja = {
  files: 'Choose files',
  folder: 'Folder',
  open: 'Open',
  elsewhere: 'Vantrel is open in another window.',
  useHere: 'Use it here',
  noKey: 'Open Vantrel with the address that it printed as “Window:” when it started.',
  ended: 'Vantrel has ended. You can close this window.',
}

const WORDS: Record<Locale, typeof ja> = { ja, en }

/** What the window says when no desktop draws around it. Like `t`, read where it is needed. */
export const words = () => WORDS[currentLocale()]
