export const trash = {
  title: 'ゴミ箱',
  openAria: (count: number) => (count > 0 ? `ゴミ箱（${count}件）` : 'ゴミ箱'),
  close: 'ゴミ箱を閉じる',
  empty: 'ゴミ箱は空です',
  emptyAll: 'ゴミ箱を空にする',
  restore: '復元',
  purge: '完全に削除',
  restoring: '復元しています',
  purging: '削除しています',
  trashedAt: (when: string) => `${when} に移動`,
  daysLeft: (days: number) => `あと${days}日`,
  pending: 'ペンディング',
  firstRequest: '最初の指示',
  pendingNote: '溜めた指示',
  lastReply: '最後の返答',
  back: '← ゴミ箱',
  backAria: 'ゴミ箱の一覧へ戻る',
  loading: '会話を読み込んでいます',
  noConversation: '会話の記録がありません',
  retentionOff: '自動削除はオフです。完全に削除するまで残ります',
  retentionOn: (span: string) => `移してから${span}で自動的に完全に削除します`,
  changeSetting: '設定を変える',
  span: (days: number) => {
    if (days === 7) return '1週間'
    if (days === 30) return '1ヶ月'
    return `${days}日`
  },
  ownCommits: (n: number) => `ほかのどのブランチにも無いコミットが${n}件あります`,
  lastFiles: (n: number) =>
    `${n}件のセッションは元のクローンが無く、ここにあるファイルが最後の写しかもしれません。それも削除します`,
  confirmPurge: {
    title: 'このセッションを完全に削除しますか',
    message: 'ブランチと会話を削除します。二度と復元できません',
    run: '完全に削除する',
  },
  confirmEmpty: {
    title: 'ゴミ箱を空にしますか',
    message: (count: number) =>
      `${count}件のセッションのブランチと会話を削除します。二度と復元できません`,
    run: '空にする',
  },
  bundle: {
    count: (n: number) => `${n} 本`,
    team: 'チーム',
    group: 'グループ',
    manager: 'マネージャー',
    member: '配下',
    more: (n: number) => `残り ${n} 本を表示`,
    confirmPurge: {
      title: 'このグループを完全に削除しますか',
      run: '完全に削除する',
    },
    stillMoving: 'まだゴミ箱へ移しています。終わってからもう一度押してください',
    restoreFailed: (n: number, detail: string) => `${n} 本を戻せませんでした（${detail}）`,
  },
  noBranch: '戻す枝の記録が無いため、復元できません',
  logDiscardFailed: (reason: string) => `会話の記録を削除できませんでした（${reason}）`,
  logOutsideRoot: '記録の場所が会話の置き場の外を指していたので、消していません',
  saveFailed: (reason: string) => `ゴミ箱の記録を保存できませんでした（${reason}）`,
  requestFailed: (reason: string) => `ゴミ箱の操作を頼めませんでした（${reason}）`,
  setting: {
    name: 'ゴミ箱の自動削除',
    note: 'ゴミ箱へ移してから決まった日数が過ぎたセッションを、完全に削除します。オフなら手動で削除するまで残ります',
    off: 'オフ',
    confirm: {
      title: (span: string) => `ゴミ箱に${span}以上あるものを、今すぐ削除しますか`,
      run: '完全に削除する',
    },
  },
}
