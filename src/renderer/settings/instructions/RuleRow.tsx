import { useState } from 'react'
import { t } from '../../../shared/i18n'
import type { RepoRule } from '../../../shared/instructions/repo-instructions'
import { toPlainText } from '../../../shared/plain-text'
import { Icon } from '../../icons/Icon'
import { Markdown } from '../../markdown/Markdown'
import { Chars } from './Chars'

export function RuleRow({ rule }: { rule: RepoRule }) {
  const { name, paths, body, skipReview } = rule
  const [open, setOpen] = useState(false)
  const texts = t.instructions
  const gist = open ? '' : toPlainText(body)
  const id = `rule-body-${name}`
  return (
    <li data-repo-rule={name}>
      <button
        type="button"
        className="instructions-row"
        data-repo-rule-toggle=""
        aria-expanded={open}
        aria-controls={id}
        onClick={() => setOpen(!open)}
      >
        <Icon name={open ? 'down' : 'right'} size={12} />
        <span className="instructions-rule">
          <b>{name}</b>
          <span className="muted" data-repo-rule-scope="">
            {paths.length === 0
              ? texts.alwaysRead
              : // biome-ignore lint/suspicious/noArrayIndexKey: a glob may stand there twice
                paths.map((glob, at) => <code key={at}>{glob}</code>)}
          </span>
          {skipReview && (
            <span className="muted" data-repo-rule-noreview="">
              {texts.noReview}
            </span>
          )}
        </span>
        <Chars text={body} />
        {gist !== '' && (
          <span className="instructions-gist clip" data-repo-rule-body="">
            {gist}
          </span>
        )}
      </button>
      {open && (
        <div id={id} className="instructions-text" data-repo-rule-md="">
          <Markdown text={body} compact />
        </div>
      )}
    </li>
  )
}
