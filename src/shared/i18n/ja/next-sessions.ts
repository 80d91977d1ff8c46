export const nextSessions = {
  title: 'セッション',
  newSession: '新しいセッション',
  sections: { yours: 'あなたの番', running: '実行中', rest: 'そのほか' },
  filter: { all: 'すべて', label: 'リポジトリで絞り込む' },
  insideLabel: 'セッションの一覧',
  line: {
    notSent: 'まだ送っていません',
    limitHeld: (clock: string) => `利用上限。${clock} に自動で再開`,
    ciWaiting: (pr: number) => `PR #${pr} の CI を待っています`,
    stopped: {
      api_error: '通信エラーで止まりました',
      rate_limit: '利用上限で止まりました',
      exited: 'プロセスが落ちて止まりました',
    },
  },
  ago: (elapsed: string) => `${elapsed}前`,
  justNow: 'いま',
  remove: 'ゴミ箱へ移す',
  empty: 'セッションはまだありません。リポジトリを選んで始めると、ここに並びます',
  keys: {
    moveRow: '行を移る（セッションの中では、少し止まると開く）',
    openPickedRow: '選んだ行を開く',
  },
}
