import { useEffect, useState } from 'react'
import type { PrView } from '../../../shared/github/github-view'
import { prBriefKey } from '../../../shared/github/pr-brief'
import type { PrShotsView } from '../../../shared/github/pr-shots'
import { t } from '../../../shared/i18n'
import { Lightbox } from '../../chat/attachments/Lightbox'
import { ShotPair } from './ShotPair'

interface LargePicture {
  title: string
  url: string
}

/**
 * The screens that a pull request changes. Without any it says why, at the end of the tab: there is
 * nothing to see first.
 */
export function PrShotsPane({ view }: { view: PrView }) {
  const shots = useShots(view)
  const [large, setLarge] = useState<LargePicture | null>(null)
  const texts = t.github.shots
  if (!shots) return null
  const { pairs, reason } = shots
  if (pairs.length === 0) {
    return (
      <p className="note understand-no-shots" data-github="shots">
        {reason === null ? texts.noReason : texts.none(reason)}
      </p>
    )
  }
  return (
    <section className="understand-shots" data-github="shots">
      <h3>{texts.heading}</h3>
      {pairs.map(pair => (
        <ShotPair key={pair.name} pair={pair} onOpen={(title, url) => setLarge({ title, url })} />
      ))}
      {reason && <p className="note">{reason}</p>}
      {large && <Lightbox {...large} onClose={() => setLarge(null)} />}
    </section>
  )
}

/** Reads them again when the pull request moved on, and shows nothing until they are there. */
function useShots(view: PrView): PrShotsView | null {
  const { headRef, headOid, isCrossRepository, state } = view
  const key = JSON.stringify([prBriefKey(view), headRef, headOid, state, isCrossRepository])
  const [read, setRead] = useState<{ key: string; shots: PrShotsView } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says what to read
  useEffect(() => {
    let left = false
    const { owner, repo, number } = view
    const show = (shots: PrShotsView) => {
      if (!left) setRead({ key, shots })
    }
    // The worktree of one that is settled may hold the next one's pictures already.
    const head = state === 'open' ? { ref: headRef, oid: headOid, isCrossRepository } : null
    window.quorl
      .openPrShots({ owner, repo, number }, head)
      .then(show, () => show({ pairs: [], reason: null }))
    return () => {
      left = true
    }
  }, [key])

  return read?.key === key ? read.shots : null
}
