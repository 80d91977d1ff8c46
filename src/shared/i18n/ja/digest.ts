export const digest = {
  formatting: '整形中…',
  formattingFailed: '整形失敗 · 再試行可',
  summaryFailed: (reason: string) => `カードの1行サマリを作れませんでした（${reason}）`,
  materialFailed: (reason: string) => `仕様書の材料を集められませんでした（${reason}）`,
  notShaped: '仕様書が読み物の形になりませんでした',
  catchupFailed: (reason: string) => `仕様書を作れませんでした（${reason}）`,
  defaultTitle: '仕様書',
  specSkipped: {
    noBody: '仕様書を作れませんでした（材料になる会話がまだありません）',
    aiDisabled: '仕様書を作れませんでした（AI整形がオフになっています）',
  },
  saveFailed: (reason: string) => `仕様書を保存できませんでした（${reason}）`,
  diffFailed: (reason: string) => `仕様書に載せる差分を取れませんでした（${reason}）`,
  noJson: (head: string) => `JSONが見つからない: ${head}`,
  badSummary: 'カード用サマリの形が不正',
  retryFailed: (reason: string) =>
    `仕様書の書き直しに失敗したので、1本目をそのまま使います（${reason}）`,
  usage: {
    noResponse: '利用上限を取り直せませんでした（応答がありません）',
    unreadable: '利用上限を取り直せませんでした（内容を読めません）',
    switched: '名乗りが変わったため、取り直しています',
    unavailable: '利用上限を取り直せませんでした',
    held: '前回の失敗から間もないため、取り直しを見送りました',
    saveFailed: (reason: string) =>
      `利用上限を保存できませんでした。次の起動では前回値が出ません（${reason}）`,
    probeFailed: (reason: string) =>
      `利用上限を取りに行けませんでした。claude を起こせません（${reason}）`,
    probeMissed: (why: string, ms: number) =>
      `利用上限の使い捨て取得が取れませんでした: ${why}（${ms}ms）`,
    probeTimeout: (ms: number) => `${ms}ms 待っても応答がありません`,
    probeError: (reason: string | null) => `エラーが返りました: ${reason ?? '理由なし'}`,
    probeExited: (code: number | null) => `応答の前に終了しました（終了コード ${code ?? '-'}）`,
    probeSpawnError: (reason: string) => `起動できませんでした: ${reason}`,
  },
}
