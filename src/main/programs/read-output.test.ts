import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { eventually, isAlive } from '../../../test/wait'

test.each(['process.exit()', "process.kill(process.pid, 'SIGKILL')"])(
  'a program that hangs ends with the application: %s',
  async end => {
    const folder = mkdtempSync(join(tmpdir(), 'vantrel-programs-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    await build({
      configFile: false,
      logLevel: 'silent',
      build: { ssr: 'src/main/programs/read-output.ts', outDir: folder },
    })
    const application = `
    import { existsSync } from 'node:fs'
    import { readOutput } from './read-output.js'
    const limits = { env: process.env, timeoutMs: 60_000, maxBytes: 100 }
    readOutput('/bin/sh', ['-c', 'trap "" TERM; echo $$ > pid.new; mv pid.new pid; exec sleep 60'], limits)
    setInterval(() => existsSync('pid') && ${end}, 10)`
    spawnSync(process.execPath, ['--input-type=module', '--eval', application], { cwd: folder })
    const pid = Number(readFileSync(join(folder, 'pid'), 'utf8'))
    await eventually(() => expect(isAlive(pid)).toBe(false))
  },
)
