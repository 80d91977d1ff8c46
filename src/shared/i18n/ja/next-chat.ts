export const nextChat = {
  fold: {
    joiner: '・',
    tool: (n: number) => `道具を ${n}回使いました`,
    team: (n: number) => `vantrel を ${n}回使いました`,
    'team-letter': (n: number) => `チームの知らせ ${n}通`,
  },
  question: {
    yours: 'あなたの番',
    free: 'どれでもない（自由に書く。⌘⏎ で答える）',
  },
  composer: { placeholder: '指示を入力（/ でコマンド、! でシェル）' },
  keys: {
    pickOption: '質問の選択肢を選ぶ（焦点が質問の上にあるとき。送るのは「この内容で答える」）',
  },
}
