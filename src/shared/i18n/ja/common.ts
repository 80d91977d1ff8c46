export const common = {
  cancel: 'やめる',
  close: '閉じる',
  repo: 'リポジトリ',
  baseBranch: 'ベースブランチ',
  pickRepo: 'リポジトリを選んでください',
}
