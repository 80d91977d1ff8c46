import { useEffect, useState } from 'react'
import { t } from '../../shared/i18n'

/** As many names as a glance takes in. */
const NAMED = 5

/** What doesn't come back from the trash; null while it isn't known. */
interface Unkept {
  /** Of each session; null where nobody can tell. */
  uncommitted: (number | null)[] | null
  ignored: string[] | null
}

const UNKNOWN: Unkept = { uncommitted: null, ignored: null }

/** Each of both as soon as it is known: the ignored files are compared one by one, which takes long. */
export function useUnkept(sessionIds: string[]): Unkept {
  const [unkept, setUnkept] = useState(UNKNOWN)
  // A group's sessions change places while they work.
  const ids = sessionIds.toSorted().join(' ')

  useEffect(() => {
    let wanted = true
    const ask = <T,>(
      of: (id: string) => Promise<T | null>,
      found: (answers: (T | null)[]) => void,
    ) =>
      Promise.all(
        ids
          .split(' ')
          .filter(Boolean)
          .map(id => of(id).catch(() => null)),
      ).then(answers => wanted && found(answers))
    const { uncommittedFiles, ignoredFiles } = window.quorl
    setUnkept(UNKNOWN)
    void ask(uncommittedFiles, uncommitted => setUnkept(all => ({ ...all, uncommitted })))
    void ask(ignoredFiles, files => {
      const ignored = [...new Set(files.flatMap(each => each ?? []))]
      setUnkept(all => ({ ...all, ignored }))
    })
    return () => {
      wanted = false
    }
  }, [ids])

  return unkept
}

export function UnkeptFiles({ uncommitted, ignored }: Unkept) {
  const texts = t.pending.remove
  const count = uncommitted?.reduce<number>((sum, each) => sum + (each ?? 0), 0) ?? 0
  return (
    <>
      {count > 0 && (
        <p className="tone-waiting" data-unkept="uncommitted">
          {texts.uncommitted(count)}
        </p>
      )}
      {uncommitted?.includes(null) && (
        <p className="tone-waiting" data-unkept="uncounted">
          {texts.uncounted}
        </p>
      )}
      {ignored && ignored.length > 0 && (
        <p className="tone-waiting" data-unkept="ignored">
          {texts.ignored(ignored.slice(0, NAMED), ignored.length - NAMED)}
        </p>
      )}
    </>
  )
}
