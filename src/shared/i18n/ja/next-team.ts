export const nextTeam = {
  title: 'チーム',
  newTeam: 'チームを立てる',
  listLabel: 'チームの一覧',
  empty: 'チームはまだありません。チームを立てると、マネージャーが配下を起こして割り当てます',
  pick: '左の列からチームを選びます',
  untitled: '名称未設定のチーム',
  members: {
    label: '配下の一覧',
    count: (n: number, moving: number) => `配下 ${n} · 動いている ${moving}`,
    ci: (progress: { done: number; total: number } | null) =>
      progress ? `CI ${progress.done}/${progress.total}` : 'CI',
  },
  noMembers: '配下はまだいません。マネージャーが割り当てると、ここに並びます',
  head: {
    working: 'マネージャーが考えています',
    yours: 'マネージャーはあなたの返事を待っています',
    waitingMembers: 'マネージャーは配下を待っています',
  },
  rename: 'チームの名前を変える',
  renameTitle: 'チームの名前',
  trash: 'チームをゴミ箱へ',
}
