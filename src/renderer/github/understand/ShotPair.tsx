import { useState } from 'react'
import type { ShotDifference, ShotPairView } from '../../../shared/github/pr-shots'
import { t } from '../../../shared/i18n'
import { Segments } from '../../settings/Segments'

type Side = 'before' | 'after'
const SIDES: Side[] = ['before', 'after']

interface ShotPairProps {
  pair: ShotPairView
  onOpen(title: string, url: string): void
}

/**
 * One screen, before and after in the same place and at full width: what changed moves when they are
 * switched, and half as large nobody would see it.
 */
export function ShotPair({ pair, onOpen }: ShotPairProps) {
  const texts = t.github.shots
  const { name, diff } = pair
  const [side, setSide] = useState<Side>(pair.after === null ? 'before' : 'after')
  const url = pair[side]
  const title = texts.open(name, texts[side])
  return (
    <div className="shot-pair" data-shot-pair={name}>
      <header>
        <b className="clip" title={name}>
          {name}
        </b>
        {diff && <DiffBadge diff={diff} />}
        <Segments<Side>
          label={texts.heading}
          value={side}
          choices={SIDES.map(value => ({
            value,
            text: texts[value],
            handle: { 'data-shot-side': value },
          }))}
          onPick={setSide}
        />
      </header>
      {url === null ? (
        <p className="note shot-missing">{texts.missing}</p>
      ) : (
        <button
          type="button"
          className="shot"
          aria-label={title}
          data-shot={side}
          onClick={() => onOpen(title, url)}
        >
          {/* Both stay: the other one is there at once. */}
          {SIDES.map(one => {
            const picture = pair[one]
            return (
              picture && (
                <img
                  key={one}
                  src={picture}
                  alt={one === side ? title : ''}
                  decoding="sync"
                  data-away={one === side ? undefined : ''}
                />
              )
            )
          })}
          {diff?.kind === 'changed' &&
            diff.boxes.map(({ x, y, w, h }) => (
              <i
                key={`${x} ${y}`}
                aria-hidden
                data-shot-box
                style={{ left: pct(x), top: pct(y), width: pct(w), height: pct(h) }}
              />
            ))}
        </button>
      )}
    </div>
  )
}

function DiffBadge({ diff }: { diff: ShotDifference }) {
  const { changed, same, size } = t.github.shots
  const text = { changed, same: () => same, size: () => size }[diff.kind]
  return (
    <span className={diff.kind === 'size' ? 'badge' : 'badge hold'} data-shot-diff={diff.kind}>
      {text('areas' in diff ? diff.areas : 0)}
    </span>
  )
}

function pct(fraction: number): string {
  return `${Math.round(fraction * 10_000) / 100}%`
}
