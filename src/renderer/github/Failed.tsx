import { t } from '../../shared/i18n'

interface FailedProps {
  reason: string
  notFound: boolean
  /** The number that was pressed. */
  number: number
  onRetry(): void
  onOpenInBrowser(): void
}

export function Failed({ reason, notFound, number, onRetry, onOpenInBrowser }: FailedProps) {
  const texts = t.github
  return (
    <div className="empty" role="status" data-github="failed">
      <h3>{notFound ? texts.notFound : texts.failedTitle}</h3>
      <p>{notFound ? texts.notFoundDetail(`#${number}`) : reason}</p>
      <div className="github-row">
        <button type="button" className="btn" data-github="retry" onClick={onRetry}>
          {texts.retry}
        </button>
        <button type="button" className="btn quiet" onClick={onOpenInBrowser}>
          {texts.openInBrowser}
        </button>
      </div>
    </div>
  )
}
