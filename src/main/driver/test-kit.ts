import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { type StandIns, standIns } from '../../../tools/stand-ins/for-tests'
import type { SessionEvent } from '../../shared/session/events'
import { createProcessSpawner } from './process-spawner'
import { SessionDriver } from './session-driver'
import type { DriverStart } from './types'

/** The application's own environment is one where the stand-ins answer; undone after the test. */
export function withStandIns(): StandIns & { cwd: string } {
  const its = standIns()
  const cwd = join(its.folder, 'work.tree')
  mkdirSync(cwd)
  for (const [name, value] of Object.entries(its.env)) vi.stubEnv(name, value)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    its.dispose()
  })
  return { ...its, cwd }
}

/** A driver over a real process, with all that it reports. Stopped after the test. */
export function drive(start: Partial<DriverStart> & { cwd: string }, program?: string) {
  const driver = new SessionDriver(createProcessSpawner(program))
  const events: SessionEvent[] = []
  const ends: (number | null | string)[] = []
  driver.start(
    { resumeSessionId: null, ...start },
    {
      onEvent: event => events.push(event),
      onExit: (code, reason) => ends.push(reason ?? code),
      onStartError: message => ends.push(message),
    },
  )
  onTestFinished(async () => {
    driver.stop()
    await driver.gone()
  })
  return {
    driver,
    events,
    /** How it ended: an exit code, or why it didn't start. */
    ends,
    kinds: () => events.map(event => event.kind),
    texts: () => events.flatMap(event => (event.kind === 'assistant_text' ? [event.text] : [])),
    notices: () => events.flatMap(event => (event.kind === 'notice' ? [event.text] : [])),
  }
}

/** A program of a few shell lines, where the stand-in for `claude` is too polite. */
export function program(folder: string, lines: string): string {
  const file = join(folder, `program-${Math.random().toString(36).slice(2)}`)
  writeFileSync(file, `#!/bin/sh\n${lines}\n`, { mode: 0o755 })
  return file
}
