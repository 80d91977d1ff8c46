/** The copy buttons write text to the clipboard; the page needs nothing else of the machine. */
const ALLOWED = new Set(['clipboard-sanitized-write'])

export function permissionAllowed(permission: string, isMainFrame: boolean): boolean {
  return isMainFrame && ALLOWED.has(permission)
}
