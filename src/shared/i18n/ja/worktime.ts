export const worktime = {
  title: '稼働時間',
  open: '稼働時間',
  close: '稼働時間を閉じる',
  lead: (minutes: number) =>
    `AI がトークンを使っていた時間を、GitHub の owner ごとに重なりをまとめて数えます。${minutes}分未満の途切れはつなぎます`,
  prevMonth: '前の月',
  nextMonth: '次の月',
  month: (year: number, month: number) => `${year}年${month}月`,
  ownerAria: 'owner',
  monthTotal: '月の合計',
  loading: '読み込んでいます',
  empty: 'この月の稼働はありません',
  noData: 'まだ稼働の記録がありません',
  copy: '表としてコピー',
  copied: 'コピーしました',
  copyFailed: 'コピーできませんでした',
  header: ['日付', '開始', '終了', '合計'],
  range: (from: string, to: string) => `${from}〜${to}`,
  total: '合計',
  dayAria: (date: string, from: string, to: string, total: string) =>
    `${date} ${from}〜${to} 合計 ${total}`,
}
