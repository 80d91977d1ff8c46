import { t } from '../../shared/i18n'
import { repoLabel } from '../../shared/repos'
import type { DesktopNotice, SoundRole } from '../../shared/shell/notification'
import type { SessionRuntime } from '../session/runtime'

export function autopilotNotice(
  { record }: SessionRuntime,
  body: string,
  sound: SoundRole | null,
): DesktopNotice {
  const title = t.notify.autopilotTitle(repoLabel(record.repoPath))
  return { sessionId: record.id, title, body, sound }
}
