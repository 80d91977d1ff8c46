import { chmod, mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../../shared/i18n'
import type { CommandReply } from '../../../shared/team/command-reply'
import { toasts } from '../../shell/toast-bus'
import { type CommandRequest, startTeamServer } from './server'
import { teamShim } from './shim'
import type { TeamPlace } from './tokens'

interface TeamCommandStart {
  place: TeamPlace
  handle(request: CommandRequest): Promise<CommandReply>
  onQuit(step: () => void): void
}

/** Gives sessions the `vantrel` command. Never rejects: the application runs on without it. */
export async function startTeamCommand(start: TeamCommandStart): Promise<void> {
  const { socketPath, binDir } = start.place
  // Started in the shell of a session, it would hand that session's rights on to all that it starts.
  for (const name of ['VANTREL_SOCKET', 'VANTREL_SESSION_TOKEN', 'VANTREL_BIN']) {
    delete process.env[name]
  }
  try {
    const command = join(binDir, 'vantrel')
    await mkdir(binDir, { recursive: true })
    await writeFile(command, teamShim())
    await chmod(command, 0o755)
    start.onQuit(await startTeamServer(socketPath, request => start.handle(request)))
  } catch (error) {
    toasts.show(t.session.teamUnavailable, error)
  }
}
