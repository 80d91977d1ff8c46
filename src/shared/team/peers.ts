type PeerSearch<T> = { ok: true; peer: T } | { ok: false; reason: 'missing' | 'ambiguous' }

/** Finds a session by its id or the beginning of it. */
export function resolvePeer<T extends { id: string }>(candidates: T[], key: string): PeerSearch<T> {
  const start = key.trim()
  const hits = start === '' ? [] : candidates.filter(({ id }) => id.startsWith(start))
  const [peer] = hits
  if (!peer) return { ok: false, reason: 'missing' }
  return hits.length === 1 ? { ok: true, peer } : { ok: false, reason: 'ambiguous' }
}
