/**
 * What a setting of "the repository" is kept under: "owner/repo", the same for the main clone, its
 * worktrees and every other clone. Null for an address that names no owner, such as a local path.
 */
export function repoKeyFromOrigin(url: string): string | null {
  const address = url.trim()
  const path =
    /^[a-z][a-z0-9+.-]*:\/\/[^/]*\/(.*)$/i.exec(address)?.[1] ??
    /^[^/@\s]+@[^/:\s]+:(.*)$/.exec(address)?.[1]
  const parts =
    path
      ?.replace(/\.git$/i, '')
      .split('/')
      .filter(Boolean) ?? []
  return parts.length < 2 ? null : parts.slice(-2).join('/').toLowerCase()
}

/**
 * Whether a remote's address names a host that can't be GitHub's. One without a dot is an alias of the
 * SSH configuration, and `github.com-work` is one too.
 */
export function isElsewhere(url: string): boolean {
  const address = url.trim()
  const host =
    /^[a-z][a-z0-9+.-]*:\/\/(?:[^/]*@)?([^/:]*)/i.exec(address)?.[1] ??
    /^[^/@\s]+@([^/:\s]+):/.exec(address)?.[1] ??
    ''
  return host.includes('.') && !host.toLowerCase().includes('github.com')
}
