import { execFile } from 'node:child_process'
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { EventLog } from '../src/main/session/event-log'
import { SessionRegistry } from '../src/main/session/registry'
import { FakeDriver, record } from '../src/main/session/test-kit'
import { TeamCommands } from '../src/main/team/command/commands'
import { sessionList } from '../src/main/team/command/listings'
import { startTeamServer } from '../src/main/team/command/server'
import { teamShim } from '../src/main/team/command/shim'
import { TeamTokens } from '../src/main/team/command/tokens'
import type { BenchRow } from './row'

const run = promisify(execFile)
const CALLS = 20

async function times(call: () => Promise<{ stdout: string }>): Promise<void> {
  for (let i = 0; i < CALLS; i++) await call()
}

export const rows: BenchRow[] = [
  {
    name: `${CALLS} times \`vantrel sessions\` among 60 sessions, against curl asking a bare server for the text`,
    aim: 1.5,
    async prepare() {
      const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
      const registry = new SessionRegistry({
        store: { upsert: async () => {} },
        logFor: id => new EventLog(join(folder, id, 'events.jsonl'), folder),
        push: () => {},
        groupNameOf: () => null,
        modelLabel: () => null,
        accountLabel: () => null,
      })
      const [own] = Array.from({ length: 60 }, (_, i) =>
        registry.register(record(`${i}`.padStart(8, '0'), { title: `Session number ${i}` })),
      )
      // Only a session whose process lives may ask.
      own!.driver = new FakeDriver()
      const at = (name: string) => join(folder, name)
      const tokens = new TeamTokens({ socketPath: at('ours.sock'), binDir: folder })
      const commands = new TeamCommands({
        tokens,
        sessions: () => registry.all(),
        forwarded: new Map(),
        list: (_, others) => sessionList(others, []),
        // No other verb is called.
        ...({} as Pick<
          ConstructorParameters<typeof TeamCommands>[0],
          'show' | 'questions' | 'team'
        >),
      })
      writeFileSync(at('vantrel'), teamShim())
      chmodSync(at('vantrel'), 0o755)
      const close = await startTeamServer(at('ours.sock'), call => commands.handle(call))
      const env = { ...process.env, ...tokens.envFor(own!) }
      const ours = () => run(at('vantrel'), ['sessions'], { env })
      const { stdout: text } = await ours()
      if (text.split('\n').length < 60) throw new Error(text)

      const server = createServer((_, response) => response.end(text))
      await new Promise<void>(done => void server.listen(at('bare.sock'), done))
      const curl = ['-s', '--unix-socket', at('bare.sock'), 'http://vantrel/']
      return {
        ours: () => times(ours),
        bare: () => times(() => run('curl', curl)),
        dispose() {
          close()
          server.close()
          rmSync(folder, { recursive: true })
        },
      }
    },
  },
]
