import { useEffect, useState } from 'react'
import { t } from '../../shared/i18n'

/** As many names as a glance takes in. */
const NAMED = 5

interface Unkept {
  /** Of each session; null where nobody can tell. */
  uncommitted: (number | null)[]
  ignored: string[]
}

/** What doesn't come back from the trash. It never holds up the removal. */
export function UnkeptFiles({ sessionIds }: { sessionIds: string[] }) {
  const [unkept, setUnkept] = useState<Unkept | null>(null)
  const ids = sessionIds.join(' ')

  useEffect(() => {
    let wanted = true
    setUnkept(null)
    askFor(ids === '' ? [] : ids.split(' ')).then(answer => wanted && setUnkept(answer))
    return () => {
      wanted = false
    }
  }, [ids])

  if (unkept === null) return null
  const { uncommitted, ignored } = unkept
  const texts = t.pending.remove
  const count = uncommitted.reduce<number>((sum, each) => sum + (each ?? 0), 0)
  return (
    <>
      {count > 0 && (
        <p className="tone-waiting" data-unkept="uncommitted">
          {texts.uncommitted(count)}
        </p>
      )}
      {uncommitted.includes(null) && (
        <p className="tone-waiting" data-unkept="uncounted">
          {texts.uncounted}
        </p>
      )}
      {ignored.length > 0 && (
        <p className="tone-waiting" data-unkept="ignored">
          {texts.ignored(ignored.slice(0, NAMED), ignored.length - NAMED)}
        </p>
      )}
    </>
  )
}

async function askFor(ids: string[]): Promise<Unkept> {
  const { uncommittedFiles, ignoredFiles } = window.quorl
  const [uncommitted, ignored] = await Promise.all([
    Promise.all(ids.map(id => uncommittedFiles(id).catch(() => null))),
    Promise.all(ids.map(id => ignoredFiles(id).catch(() => null))),
  ])
  return { uncommitted, ignored: [...new Set(ignored.flatMap(files => files ?? []))] }
}
