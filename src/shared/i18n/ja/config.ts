export const config = {
  corrupt: (configPath: string) =>
    `${configPath} が JSON として壊れているので、設定を保存しませんでした。直すまで上書きしません`,
  saveFailed: (reason: string) => `設定を保存できませんでした（${reason}）`,
}
