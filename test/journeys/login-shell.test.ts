import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { program } from '../../src/main/driver/test-kit'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey('claude and gh are there as soon as they are installed, without a restart', async kit => {
  const { repo } = kit.clone()
  const { folder, env } = kit.standIns
  const installed = join(folder, 'installed')
  // What an installation adds to the start-up files counts only in shells that start after it.
  const SHELL = program(
    folder,
    `if [ "$1" = -ilc ]; then
      export ANTHROPIC_API_KEY=own
      [ -e '${installed}' ] && PATH='${env.PATH}'
    fi
    exec /bin/sh -c "$2"`,
  )
  const page = await kit.attach(await kit.start({ env: { PATH: '/usr/bin:/bin', SHELL } }))
  const { quorl, launch, tell, eventsOf } = sessionsOn(page)
  expect(await quorl.getSetupStatus()).toMatchObject({ claudeOnPath: false, ghOnPath: false })

  writeFileSync(installed, '')
  const id = await launch(repo)
  // What claude runs sees the variables that it has itself.
  const payer = join(folder, 'payer')
  const hook = `#!/bin/sh\necho "key: $ANTHROPIC_API_KEY" > '${payer}'`
  writeFileSync(join(repo, '.git/hooks/post-commit'), hook, { mode: 0o755 })
  await tell(id, 'Write about Tea')
  expect(JSON.stringify(await eventsOf(id))).toContain('Tea')
  expect(await quorl.getSetupStatus()).toMatchObject({ claudeOnPath: true, ghOnPath: true })

  // The user's key pays for what the user runs, and for no session.
  expect(readFileSync(payer, 'utf8')).toBe('key: \n')
  await quorl.runShell(id, 'echo "key: $ANTHROPIC_API_KEY"')
  const run = await until(async () =>
    (await eventsOf(id)).find(event => event.kind === 'shell_done'),
  )
  expect(run).toMatchObject({ stdout: 'key: own\n' })
})
