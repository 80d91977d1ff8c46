export const nextSideA = {
  foot: {
    tools: 'アプリの設定と記録',
    account: (label: string) => `AIアカウント ${label}。押すと AIアカウント の設定を開きます`,
    accountUnknown: 'AIアカウント',
    limit: (window: string) => `利用枠 ${window}`,
    limitNone: '利用枠',
    limitNoValue: '—',
    stopped: (n: number, why: string) => `${n}本が${why}停止`,
    stoppedUntil: (clock: string) => `${clock} に明けます`,
    limitHeld: (n: number) => `${n}本が上限待ち`,
    limitHeldUntil: (clock: string) => `${clock} に自動で再開`,
  },
  worktimeLead: (minutes: number) =>
    `AI がトークンを使っていた時間を、リポジトリの持ち主ごとに重なりをまとめて数えます。${minutes}分未満の途切れはつなぎます`,
  subEmpty: 'ここで聞いたことはメインの会話に残りません。下の欄から聞けます',
  accountUntilRepo: 'リポジトリを選ぶと決まります',
}
