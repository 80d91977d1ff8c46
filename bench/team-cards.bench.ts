import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serialize } from 'node:v8'
import { EventLog } from '../src/main/session/event-log'
import { SessionRegistry } from '../src/main/session/registry'
import { record } from '../src/main/session/test-kit'
import { TeamLedgerStore } from '../src/main/stores/team-ledger-store'
import { TeamLedgerBook } from '../src/main/team/ledger-book'
import { ledgerMember } from '../src/main/team/ledger-member'
import type { LedgerRow } from '../src/shared/team/ledger'
import type { BenchRow } from './row'

const CARDS = 60
const MEMBERS = 20
const ROWS = 500
const PUBLICATIONS = 400

export const rows: BenchRow[] = [
  {
    name: `publications of ${CARDS} cards with ${ROWS} assignments of a team, against a ready list`,
    aim: 1.2,
    async prepare() {
      const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
      const cardsWith = (ledgerOf: (groupId: string) => LedgerRow[]) => {
        const registry = new SessionRegistry({
          store: { upsert: async () => {} },
          logFor: id => new EventLog(join(folder, id, 'events.jsonl'), folder),
          // The window lives in another process: whatever is pushed is copied.
          push: (...args: unknown[]) => void serialize(args),
          groupNameOf: () => null,
          groupManagerOf: id => (id === 'g' ? 's0' : null),
          ledgerOf,
          modelLabel: () => null,
          accountLabel: () => null,
        })
        for (let i = 0; i < CARDS; i++) {
          const groupId = i <= MEMBERS ? 'g' : null
          registry.register(record(`s${i}`, { groupId, title: `Session ${i}` }))
        }
        return registry
      }
      const registry = cardsWith(groupId => ledger.rows(groupId))
      const ledger = new TeamLedgerBook({
        store: new TeamLedgerStore(join(folder, 'team-ledger.json')),
        isTeam: () => true,
        memberOf: id => ledgerMember(registry.get(id), 'working'),
        onChange: () => {},
      })
      for (let i = 0; i < ROWS; i++) {
        const memberId = `s${1 + (i % MEMBERS)}`
        const assignment = `Assignment ${i}: read the price lists of all suppliers`
        ledger.open({
          ...{ groupId: 'g', repoPath: '/shop', memberId, memberTitle: memberId },
          ...{ assignment, grill: false, assignedPr: null },
        })
      }
      const ready = ledger.rows('g')
      const bare = cardsWith(() => ready)
      const publish = async (cards: SessionRegistry) => {
        for (let i = 0; i < PUBLICATIONS; i++) cards.publish()
      }
      return {
        ours: () => publish(registry),
        bare: () => publish(bare),
        dispose: () => rmSync(folder, { recursive: true }),
      }
    },
  },
]
