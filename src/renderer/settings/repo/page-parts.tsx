import { t } from '../../../shared/i18n'
import { Spinner } from '../../motion/marks'
import type { RepoSetting } from '../../store/repo-settings'
import { useStore } from '../../store/use-store'

/** In the place of a setting that isn't there yet, or can't be read. */
export function Unread({ setting }: { setting: RepoSetting }) {
  const failure = useStore(state => state.repoSettings?.failures[setting])
  if (failure !== undefined) return <ChoiceError error={failure} data-repo-unread={setting} />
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
