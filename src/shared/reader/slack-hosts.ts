/** Slack in a browser. */
export const WEB_CLIENT_HOST = 'app.slack.com'

/** The host of one workspace, which its "Copy link" links name. In lower case. */
export function isWorkspaceHost(host: string): boolean {
  return host !== WEB_CLIENT_HOST && /^([a-z0-9-]+\.)+slack\.com$/.test(host)
}
