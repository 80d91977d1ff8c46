import './side-rows.css'
import { useContext } from 'react'
import { t } from '../../../shared/i18n'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { instructionsHeadline } from '../../../shared/session/instructions-headline'
import { RowServices } from '../row-services'

/** A change to the repository's CLAUDE.md or rules that a session made. */
export function InstructionsRow({ item: { change } }: { item: ChatItemOf<'instructions'> }) {
  const { onOpenRepoPage } = useContext(RowServices)
  const texts = t.chat.instructions
  const text = 'text' in change ? change.text : 'message' in change ? change.message : ''
  return (
    <div className="side-row" data-chat="instructions" data-instructions={change.what}>
      <p className="side-head">
        <span>{instructionsHeadline(change)}</span>
        {onOpenRepoPage && (
          <button type="button" className="link" onClick={() => onOpenRepoPage('instructions')}>
            {texts.open}
          </button>
        )}
      </p>
      {change.what === 'rule' && (
        <p>{change.paths.length === 0 ? texts.always : texts.paths(change.paths.join(', '))}</p>
      )}
      {text !== '' && (
        <div className="side-text">{change.what === 'rule-removed' ? <del>{text}</del> : text}</div>
      )}
    </div>
  )
}

/** Stands only in old conversations: nobody proposes or approves these any more. */
export function PremiseRow({ item }: { item: ChatItemOf<'premise'> }) {
  return (
    <div className="side-row" data-chat="premise" data-premise-status={item.status}>
      <p>{t.chat.premise[item.status]}</p>
      <div className="side-text">{item.text}</div>
    </div>
  )
}
