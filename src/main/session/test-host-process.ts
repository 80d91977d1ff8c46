import { writeSync } from 'node:fs'
import { openHost } from './test-host'

// A host of its own process, to be killed at any moment. It takes up the session it finds, or makes
// one, gives it an instruction, and prints each event at the moment the window would get it.

const [stateDir = '', instruction = ''] = process.argv.slice(2)

const host = await openHost(stateDir, (channel, ...args) => {
  if (channel === 'onChatAppend') writeSync(1, `${JSON.stringify(args[1])}\n`)
})
const [found] = host.registry.all()
if (found) await host.resume(found.record.id)
else await host.launch({ repoPath: stateDir })
host.send(host.registry.all()[0]!.record.id, instruction)
