import { writeSync } from 'node:fs'
import { openHost } from './test-host'

// A host of its own process, to be killed at any moment. It takes up the session it finds, or makes
// one, holds an instruction for it and runs that, and gives it another one meanwhile. It prints the
// instruction once it is held, and each event at the moment the window would get it.

const [stateDir = '', instruction = ''] = process.argv.slice(2)

const host = await openHost(stateDir, (channel, ...args) => {
  if (channel === 'onChatAppend') writeSync(1, `${JSON.stringify(args[1])}\n`)
})
const [found] = host.registry.all()
if (found) await host.resume(found.record.id)
else await host.launch({ repoPath: stateDir })
const { id } = host.registry.all()[0]!.record
await host.pending.add(id, instruction)
writeSync(1, `${JSON.stringify(instruction)}\n`)
await host.pending.run(id)
host.send(id, instruction.replace('Instruction', 'Meanwhile'))
