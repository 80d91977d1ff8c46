import './analysis.css'
import { t } from '../../../shared/i18n'
import type { ContextFill } from '../../../shared/session/card'
import { PromptList } from './PromptList'
import type { Analysis } from './read-analysis'
import { TokenSummary } from './TokenSummary'
import { UsageSection } from './UsageSection'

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
