// A run of the application that only restores or deletes one session, and is killed on the way:
// `killed-trash.test.ts` builds and starts it.
import { openTrash } from './test-trash'

const [place = '', action = '', last = ''] = process.argv.slice(2)
let steps = 0
const app = await openTrash(JSON.parse(place), what => {
  steps += 1
  if (steps !== Number(last)) return
  console.log(what)
  process.kill(process.pid, 'SIGKILL')
})
if (action === 'restore') await app.book.restore('id-one')
else await app.book.purge('id-one')
process.exit(0)
