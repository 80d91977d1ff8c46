import { t } from '../../shared/i18n'
import type { TurnEnd } from '../../shared/session/turn-end'
import type { SettledCi } from '../../shared/shell/notification'
import type { SessionRuntime } from '../session/runtime'
import { LimitResumes, type ResumeDeps } from './limit-resumes'
import { MemberNews, type NewsDeps } from './member-news'
import type { MemberStall, NewsInHub } from './ports'
import { SILENT_MINUTES, SilenceWatch } from './silence-watch'

type WatchDeps = Omit<ResumeDeps, 'inTeam'> &
  Omit<NewsDeps, 'resumeAtOf'> & { sessions(): SessionRuntime[] }

/** Watches over teams at work: who stands still there, and what their managers should know of it. */
export class TeamWatchBook implements NewsInHub {
  private readonly resumes: LimitResumes
  private readonly news: MemberNews
  private readonly silence: SilenceWatch

  constructor(private readonly deps: WatchDeps) {
    const { mates, sessions } = deps
    const inTeam = (session: SessionRuntime) =>
      mates.isManager(session) || mates.managerOf(session) !== null
    this.resumes = new LimitResumes({ ...deps, inTeam })
    this.news = new MemberNews({ ...deps, resumeAtOf: id => this.resumes.of(id) })
    this.silence = new SilenceWatch({
      sessions,
      onSilent: member => this.news.tell(member, 'status', t.prompt.team.silent(SILENT_MINUTES)),
    })
  }

  turnStarted(session: SessionRuntime): void {
    this.resumes.turnStarted(session)
    this.news.turnStarted(session)
  }

  turnEnded(member: SessionRuntime, turn: TurnEnd): void {
    this.news.turnEnded(member, turn)
  }

  noteStall(member: SessionRuntime, stall: MemberStall): void {
    this.news.noteStall(member, stall)
  }

  noteCi(member: SessionRuntime, settled: SettledCi, sawPending: boolean): void {
    void this.news.noteCi(member, settled, sawPending)
  }

  noteConflict(finder: SessionRuntime, other: SessionRuntime, files: string[]): void {
    this.news.noteConflict(finder, other, files)
  }

  noteActivity(session: SessionRuntime): void {
    this.silence.noteActivity(session)
  }

  noteLimit(session: SessionRuntime, until: number | null): void {
    this.resumes.book(session, until)
  }

  resumeAtOf(sessionId: string): number | null {
    return this.resumes.of(sessionId)
  }

  /** The managers were told when it happened. */
  rearmLimits(sessions: SessionRuntime[]): void {
    for (const session of sessions) {
      const { reason } = session.snapshot.stop
      if (reason?.kind === 'rate_limit') this.resumes.book(session, reason.resetsAt)
    }
    this.deps.publish()
  }

  forget(sessionId: string): void {
    for (const part of [this.resumes, this.news, this.silence]) part.forget(sessionId)
  }

  dispose(): void {
    for (const part of [this.resumes, this.news, this.silence]) part.dispose()
  }
}
