import { t } from '../../../shared/i18n'
import { Spinner } from '../../motion/marks'

export function Loading() {
  return (
    <p className="muted" role="status">
      <Spinner /> {t.settings.repo.loading}
    </p>
  )
}

/** Why a choice wasn't saved. Each page has its own, so that none stands under another's. */
export function ChoiceError({
  error,
  ...handle
}: {
  error: string | null
  [handle: `data-${string}`]: string | null
}) {
  if (!error) return null
  return (
    <p className="failure" role="alert" {...handle}>
      {error}
    </p>
  )
}
