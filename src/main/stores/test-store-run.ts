// Writes one session after another until it is killed: `killed-store.test.ts` builds and starts it.
import { normalizeRecord } from '../../shared/session/record'
import { SessionStore } from './session-store'

const store = new SessionStore(process.argv[2] ?? '')
const title = 'x'.repeat(8_000_000)
const { length } = await store.load()
for (let turn = length + 1; ; turn++) {
  await store.upsert(normalizeRecord({ id: 'one', turn, title }))
  process.stdout.write(`${turn}\n`)
}
