import { Fragment, type ReactNode, useState } from 'react'
import { t } from '../../../shared/i18n'
import type { SetupFix, SetupItem } from '../../../shared/shell/setup-items'
import { SetupMark } from './SetupMark'

/** One item: how it stands, why it matters, and what the user can do. */
export function SetupDetail({ item }: { item: SetupItem }) {
  const { title, role, state, now, why, fix } = item
  return (
    <div className="setup-detail" data-setup="detail" data-setup-state={state}>
      <header>
        <SetupMark state={state} silent />
        <h4>{title}</h4>
        <span className="setup-state">{t.setup.marks[state]}</span>
        <p className="note">{role}</p>
      </header>
      <dl>
        <Field name={t.setup.now}>{now}</Field>
        <Field name={t.setup.why}>{why}</Field>
        {fix && (
          <Field name={t.setup.fix}>
            <Fix fix={fix} />
          </Field>
        )}
      </dl>
    </div>
  )
}

function Field({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  )
}

/** What the user can do about it. */
export function Fix({ fix: { steps, command, note } }: { fix: SetupFix }) {
  return (
    <>
      {steps && (
        <p data-setup="steps">
          {steps.map((step, index) => (
            <Fragment key={step}>
              {index > 0 && <span aria-hidden="true"> › </span>}
              {step}
            </Fragment>
          ))}
        </p>
      )}
      {command && <Command text={command} />}
      {note && <p className="note">{note}</p>}
    </>
  )
}

/** For the user to run: the application never does. */
function Command({ text }: { text: string }) {
  const [copied, setCopied] = useState(false)
  const copy = () => {
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => setCopied(false),
    )
  }
  return (
    <p className="setup-command">
      <code className="clip" title={text}>
        {text}
      </code>
      <button type="button" className="btn small" data-setup="copy" onClick={copy}>
        {copied ? t.setup.copied : t.setup.copy}
      </button>
    </p>
  )
}
