import { useContext } from 'react'
import { t } from '../../../shared/i18n'
import { QuestionBrief, RowServices } from '../row-services'

/** Opens the explainer of a question, and says how far it is. */
export function BriefButton({ requestId }: { requestId: string }) {
  const { look, onOpenBrief } = useContext(RowServices)
  const brief = useContext(QuestionBrief)
  if (!onOpenBrief) return null
  const state = brief?.requestId === requestId ? brief.state : 'none'
  return (
    <button
      type="button"
      className={look ? 'btn small' : 'btn quiet small'}
      data-question="brief"
      onClick={() => onOpenBrief(requestId)}
    >
      {t.chat.question.brief[state]}
    </button>
  )
}
