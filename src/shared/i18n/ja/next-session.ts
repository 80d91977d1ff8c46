export const nextSession = {
  ciTail: { running: (names: string) => `走っている: ${names}` },
  back: {
    sessions: '← セッション',
    team: (name: string) => `← ${name}`,
    teamFallback: '← チーム',
  },
  line: {
    context: (percent: number) => `コンテキスト ${percent}%`,
    model: (name: string) => `モデル ${name}。押すとモデルと努力度を選べます`,
    runner: {
      catchup: '仕様書を作っています',
      sub: 'サブセッションが調べています',
      summary: '要約を作っています',
      review: 'PR をレビューしています',
      ci: 'PR の CI を待っています',
      setup: '作業場所を用意しています',
      background: '裏の作業が動いています',
    },
  },
  more: {
    reaccount: 'AIアカウントを入れ直す',
    conciergeHint:
      '入れると、送った指示から Vantrel がスキルを選び、仕様決めから PR・CI まで運びます',
    pendingHint: '入れると、⌘⏎ で送らずに指示を溜めておけます',
  },
  pendingRunHint: '下の「ペンディング」を切ると実行します',
  pendingHoldHint: '送らずに溜めます（下の「ペンディング」を切るまで）',
  composer: { sub: 'サブセッションに聞く', brief: '分からないことを聞く' },
  tools: { label: 'このセッションへの操作', more: 'そのほかの操作' },
  stopped: {
    api_error: '通信エラーで止まりました',
    rate_limit: '利用上限で止まりました',
    exited: 'プロセスが落ちて止まりました',
    limitHeld: (clock: string) => `上限待ち。${clock} に自動で再開します`,
  },
  tabs: { label: '表示を切り替える', yourTurn: '会話であなたの番です' },
  keys: { stepTab: '前・次のタブへ' },
}
