import './analysis.css'
import { t } from '../../../shared/i18n'
import type { ContextFill } from '../../../shared/session/card'
import type { Prompt } from '../../../shared/session/prompts'
import type { TokenFlow } from '../../../shared/session/token-flow'
import { useProgressive } from '../../progressive/use-progressive'
import { PromptRow } from './PromptRow'
import type { Analysis } from './read-analysis'
import { TokenSummary } from './TokenSummary'
import { UsageSection } from './UsageSection'

/** More than fill the window. */
const PROMPTS_FIRST = 50

/** How heavy a session is, and what made it so. Something to read back; nothing here steers. */
export function AnalysisPane(props: Analysis & { context: ContextFill | null }) {
  const { usage, prompts, tokens, context } = props
  return (
    <div className="analysis">
      <TokenSummary flow={tokens} context={context} />
      <section>
        <h2>{t.viewer.analysis.perPrompt}</h2>
        {prompts.length === 0 ? (
          <p className="muted">{t.viewer.analysis.noPrompts}</p>
        ) : (
          <PromptList prompts={prompts} turns={tokens.turns} />
        )}
      </section>
      <UsageSection kind="skill" title={t.viewer.analysis.skills} items={usage.skills} />
      <UsageSection kind="rule" title={t.viewer.analysis.rules} items={usage.rules} />
    </div>
  )
}

function PromptList({ prompts, turns }: { prompts: Prompt[]; turns: TokenFlow['turns'] }) {
  const drawn = useProgressive(prompts.length, PROMPTS_FIRST)
  const most = turns.reduce((max, turn) => Math.max(max, turn.readTokens), 0)
  const [before, after] = t.viewer.analysis.promptHead
  return (
    <>
      <p className="prompt-head small muted figures">
        {before}
        {prompts.length}
        {after}
      </p>
      <ol>
        {prompts.slice(0, drawn).map(({ n, text }, index) => (
          <PromptRow key={n} n={n} text={text} turn={turns[index]} most={most} />
        ))}
      </ol>
    </>
  )
}
