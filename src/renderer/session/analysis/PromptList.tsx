import { memo } from 'react'
import { t } from '../../../shared/i18n'
import type { Prompt } from '../../../shared/session/prompts'
import type { TurnTokens } from '../../../shared/session/token-flow'
import { useProgressive } from '../../progressive/use-progressive'
import { PromptRow } from './PromptRow'
import { mostOf } from './Share'

/** More than fill the window. */
const PROMPTS_FIRST = 50

/** Of most rows in pixels, until they have come into sight. */
const ROW_HEIGHT = 69

interface PromptListProps {
  prompts: Prompt[]
  /** One for each prompt. */
  turns: TurnTokens[]
}

/** Every instruction with its weight, the oldest first, as in the conversation. */
export function PromptList({ prompts, turns }: PromptListProps) {
  const drawn = useProgressive(prompts.length, PROMPTS_FIRST)
  const most = turns.reduce((max, turn) => Math.max(max, turn.readTokens), 0)
  const [before, after] = t.viewer.analysis.promptHead
  const starts = Array.from(
    { length: Math.ceil(drawn / PROMPTS_FIRST) },
    (_, i) => i * PROMPTS_FIRST,
  )
  return (
    <>
      <p className="prompt-head small muted figures">
        {before}
        {prompts.length}
        {after}
      </p>
      <div style={mostOf(most)}>
        {starts.map(start => {
          const end = Math.min(start + PROMPTS_FIRST, drawn)
          return (
            <PromptSlice
              key={start}
              prompts={prompts.slice(start, end)}
              turns={turns.slice(start, end)}
            />
          )
        })}
      </div>
    </>
  )
}

/** There can be thousands of rows, and a reply changes only the last one. */
const PromptSlice = memo(
  function PromptSlice({ prompts, turns }: PromptListProps) {
    return (
      <ol style={{ containIntrinsicSize: `auto ${prompts.length * ROW_HEIGHT}px` }}>
        {prompts.map((prompt, index) => (
          <PromptRow key={prompt.n} prompt={prompt} turn={turns[index]} />
        ))}
      </ol>
    )
  },
  (before, now) => isSame(before.prompts, now.prompts) && isSame(before.turns, now.turns),
)

function isSame<T>(before: T[], now: T[]): boolean {
  return before.length === now.length && before.every((item, index) => item === now[index])
}
