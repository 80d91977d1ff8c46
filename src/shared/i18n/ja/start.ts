export const start = {
  alreadyRuns: (stateDir: string) =>
    `Vantrel は既に ${stateDir} で動いています。この起動は見送ります`,
  noFolder: (stateDir: string, reason: string) =>
    `状態の置き場 ${stateDir} を作れませんでした（${reason}）`,
}
