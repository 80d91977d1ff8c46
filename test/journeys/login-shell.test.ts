import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { program } from '../../src/main/driver/test-kit'
import { journey } from './kit'
import { sessionsOn } from './sessions-on'

journey('claude and gh are there as soon as they are installed, without a restart', async kit => {
  const { repo } = kit.clone()
  const { folder, env } = kit.standIns
  const installed = join(folder, 'installed')
  // What an installation adds to the start-up files counts only in shells that start after it.
  const SHELL = program(folder, `[ -e '${installed}' ] && PATH='${env.PATH}'\nexec /bin/sh -c "$2"`)
  const page = await kit.attach(await kit.start({ env: { PATH: '/usr/bin:/bin', SHELL } }))
  const { quorl, launch, tell, eventsOf } = sessionsOn(page)
  expect(await quorl.getSetupStatus()).toMatchObject({ claudeOnPath: false, ghOnPath: false })

  writeFileSync(installed, '')
  const id = await launch(repo)
  await tell(id, 'Write about Tea')
  expect(JSON.stringify(await eventsOf(id))).toContain('Tea')
  expect(await quorl.getSetupStatus()).toMatchObject({ claudeOnPath: true, ghOnPath: true })
})
