import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { leftRunning, systemOf } from './left-running'

test('a Mac tells who has the mark and where it works', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-mac-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  const prints = (program: string, lines: string[], code: number) => {
    const script = `#!/bin/sh\ncat <<'END'\n${lines.join('\n')}\nEND\nexit ${code}\n`
    writeFileSync(join(folder, program), script, { mode: 0o755 })
  }
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const others = ['  102 vim HOME=/h VANTREL_BIN=/s/binary', '  103 /bin/sleep 9']
  prints('ps', ['  101 node server.js VANTREL_BIN=/s/bin HOME=/h', ...others], 0)
  // It fails when one of the processes is gone.
  prints('lsof', ['p101', 'fcwd', 'n/s/worktrees/a tree', 'p102', 'fcwd', 'n/'], 1)
  const mac = systemOf('darwin')
  const isThere = (place: string) => place.startsWith('/s/')
  expect(await mac.marked('VANTREL_BIN=/s/bin', isThere)).toEqual([101])
  expect([...(await mac.workplaces([101, 102]))]).toEqual([
    [101, '/s/worktrees/a tree'],
    [102, '/'],
  ])
})

test('a group is left alone while nobody can tell where its leader works', async () => {
  const leader = spawn('sleep', ['60'], { detached: true, stdio: 'ignore' })
  onTestFinished(() => void leader.kill())
  const pid = leader.pid!
  const found = (places: [number, string][]) =>
    leftRunning('MARK=1', ['/s'], {
      marked: async () => [pid],
      workplaces: async () => new Map(places),
    })
  expect(await found([[pid, '/s/app']])).toEqual([{ group: pid, command: 'sleep 60' }])
  expect(await found([[pid, '/']])).toEqual([])
  // On a Mac, a server that doesn't answer can hold the question up.
  expect(await found([])).toEqual([])
})
