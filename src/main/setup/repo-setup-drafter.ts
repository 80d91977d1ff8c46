import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import { messageOf, refuse } from '../../shared/result'
import {
  insideRepo,
  normalizeRepoSetup,
  type RepoSetup,
  type RepoSetupDraftResult,
} from '../../shared/setup/repo-setup'
import type { Variables } from '../driver/types'
import type { GitRunner } from '../git/git-runner'
import { placedByHand } from '../git/ignored-files'
import type { SessionRegistry } from '../session/registry'
import type { SessionRuntime } from '../session/runtime'
import type { DigestEngine } from '../side-runs/digest-engine'
import { ranCommands, readRepoSetupDraft } from './draft-texts'
import { withinClone } from './listed-path'
import { defaultHost, type RepoSetupHost } from './setup-host'

const MAX_CANDIDATES = 200

/** What git ignores, in the worktree or in the main clone. A whole folder ends in "/". */
export interface DraftCandidate {
  path: string
  inRepo: boolean
  inWorktree: boolean
}

interface DrafterDeps {
  engine: Pick<DigestEngine, 'draftRepoSetup'>
  git: GitRunner
  /** The draft is paid for like the session. */
  envOf(session: SessionRuntime): Variables | undefined
  host?: Pick<RepoSetupHost, 'ignored'>
}

/** Has an AI write the setup of a repository from a worktree that a person has made ready by hand. */
export class RepoSetupDrafter {
  private running: AbortController | null = null

  constructor(
    private readonly registry: Pick<SessionRegistry, 'get'>,
    private readonly deps: DrafterDeps,
  ) {}

  /** Never fails. There is one form to fill in, so a second draft ends the first. */
  async draft(sessionId: string, current: unknown): Promise<RepoSetupDraftResult> {
    const texts = t.settings.draft
    const session = this.registry.get(sessionId)
    const cwd = session?.record.worktreePath
    if (!session || !cwd) return refuse(texts.noWorktree)
    this.cancel()
    const running = new AbortController()
    this.running = running
    const { signal } = running
    try {
      const prompt = await this.promptFor(session, cwd, normalizeRepoSetup(current))
      const terms = { cwd, env: this.deps.envOf(session), signal }
      const draft = readRepoSetupDraft(await this.deps.engine.draftRepoSetup(prompt, terms))
      if (!draft) return refuse(texts.unreadable)
      const { repoPath } = session.record
      const listed = withinClone(repoPath, draft.setup)
      const { files, notes } = await this.checkFiles(repoPath, cwd, listed)
      const setup = { files, commands: draft.setup.commands }
      return { ok: true, setup, notes: [...draft.notes, ...notes] }
    } catch (error) {
      return refuse(signal.aborted ? texts.cancelled : texts.failed(messageOf(error)))
    } finally {
      if (this.running === running) this.running = null
    }
  }

  cancel(): void {
    this.running?.abort()
  }

  private async promptFor(
    session: SessionRuntime,
    worktreePath: string,
    current: RepoSetup,
  ): Promise<string> {
    const { repoPath } = session.record
    const texts = t.prompt
    const candidates = await this.candidates(repoPath, worktreePath)
    const found = candidates.map(({ path, inRepo, inWorktree }) => {
      const { repoSetupDraftInRepo, repoSetupDraftOnlyHere, repoSetupDraftOnlyInRepo } = texts
      const both = inWorktree ? repoSetupDraftInRepo : repoSetupDraftOnlyInRepo
      return `${path}（${inRepo ? both : repoSetupDraftOnlyHere}）`
    })
    const events = await session.replayEvents()
    const listed = (lines: string[]) =>
      lines.map(line => `- ${line}`).join('\n') || texts.repoSetupDraftNone
    return texts.repoSetupDraft({
      repoPath,
      candidates: listed(found),
      commands: listed(ranCommands(events.map(({ event }) => event))),
      current: JSON.stringify(current),
    })
  }

  /** The AI can't list them itself: its searches leave out what git ignores. */
  async candidates(repoPath: string, worktreePath: string): Promise<DraftCandidate[]> {
    const folders = [repoPath, worktreePath]
    const listed = await Promise.all(folders.map(folder => placedByHand(this.deps.git, folder)))
    // One line is one path, in the prompt as in the form.
    const paths = [...new Set(listed.flat())].filter(path => !path.includes('\n'))
    return Promise.all(
      paths.slice(0, MAX_CANDIDATES).map(async path => {
        const [inRepo, inWorktree] = await Promise.all([
          exists(join(repoPath, path)),
          exists(join(worktreePath, path)),
        ])
        return { path, inRepo, inWorktree }
      }),
    )
  }

  /** Leaves out what the setup would refuse to copy, and says so. */
  private async checkFiles(repoPath: string, worktreePath: string, setup: RepoSetup) {
    const { host = defaultHost } = this.deps
    const texts = t.settings.draft
    const files: string[] = []
    const notes: string[] = []
    for (const path of setup.files.filter(insideRepo)) {
      if (!(await exists(join(repoPath, path)))) notes.push(texts.notInRepo(path))
      else if ((await host.ignored(repoPath, worktreePath, path)).ignored) files.push(path)
      else notes.push(texts.tracked(path))
    }
    return { files, notes }
  }
}

function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false,
  )
}
