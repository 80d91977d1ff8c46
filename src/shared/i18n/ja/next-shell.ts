export const nextShell = {
  marks: {
    run: '実行中',
    you: 'あなたの番',
    err: '止まりました',
    aside: '脇で AI が動いています',
    wait: '待ち',
    done: '済んだ',
  },
  ciMark: 'CI を待っています',
  newsMark: '未読',
  rooms: {
    sessions: 'セッション',
    team: 'チーム',
    switchLabel: '部屋',
    yourTurn: 'あなたの番があります',
  },
  keys: {
    switchRoom: '部屋を切り替える',
    toRoom: { sessions: 'セッションの部屋へ', team: 'チームの部屋へ' },
  },
}
