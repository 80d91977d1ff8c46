import { expect, test } from 'vitest'
import { t } from '../../shared/i18n'
import { init, result, said } from '../../shared/session/test-events'
import type { TeamLedgerEntry } from '../../shared/team/ledger-entry'
import type { SessionRuntime } from '../session/runtime'
import { neverAssigned, tellCutOffManagers } from './after-restart'
import { letter, testTeam } from './test-letters'

const textsIn = ({ snapshot }: SessionRuntime) => snapshot.teamInbox.map(({ text }) => text)
const settled = () => new Promise(setImmediate)

test('a booked removal waits for files that aren’t committed, and the manager hears of them', async () => {
  const { join, turn, work, uncommitted, removed } = testTeam()
  const { session: lead } = join('lead', 'running')
  const { session: member } = join('m1', 'running')
  work.leave(member, 'atRest')
  uncommitted.files = 3
  turn.end(member)
  await settled()
  expect(removed).toEqual([])
  expect(textsIn(lead)).toEqual([t.prompt.team.removeWaits('m1', 3)])

  turn.start(member)
  uncommitted.files = 0
  turn.end(member)
  await settled()
  expect(removed).toEqual(['m1'])
  await Promise.all([lead.recorded(), member.recorded()])
})

test('a member that was to go stays when there is more for it, and goes however its turn ends', async () => {
  const { join, turn, work, removed, instruct } = testTeam()
  join('lead')
  const { session: member } = join('m1', 'running')
  work.leave(member, 'atRest')
  turn.end(member)
  work.leave(member, null)
  await settled()
  expect(removed).toEqual([])
  instruct(member)
  work.leave(member, 'atRest')
  turn.end(member, { error: true })
  await settled()
  expect(removed).toEqual(['m1'])
})

test('a member that was to go stays when a usage limit cuts its work off', async () => {
  const { join, turn, work, removed } = testTeam()
  join('lead')
  const { session: member } = join('m1', 'running')
  work.leave(member, 'atRest')
  turn.end(member, { error: true, words: "You've hit your session limit" })
  await settled()
  expect([removed, member.record.leaves]).toEqual([[], undefined])
  await member.recorded()
})

test('a manager that the end of the application cut off is told to go on, once', async () => {
  const { join, letters, mates, registry, holds } = testTeam()
  const { session: lead } = join('lead')
  const restart = async (asks = false) => {
    await lead.recorded()
    await lead.restore()
    lead.record.state = lead.card.state = 'waiting_input'
    tellCutOffManagers({ mates, runs: { asks: () => asks } }, registry.all())
    return textsIn(lead)
  }
  lead.recordEvent(result())
  expect(await restart()).toEqual([])

  // Its process ended before it had read the letter.
  letters.deliver(lead, [letter('Which colour?', 'question')])
  expect(await restart()).toEqual(['Which colour?'])
  expect(await restart()).toEqual(['Which colour?'])
  letters.look()
  // A command that needs no model has read nothing else.
  for (const event of [init(), result({ numTurns: 0 })]) lead.recordEvent(event)
  const read = { kind: 'taken_up', count: 1 } as const
  for (const event of [read, init(), said('I ask the human')]) lead.recordEvent(event)
  expect(await restart()).toEqual([t.prompt.team.cutOff])
  expect(await restart()).toEqual([t.prompt.team.cutOff])
  letters.look()
  for (const event of [read, init(), result()]) lead.recordEvent(event)
  expect(await restart(true)).toEqual([])

  // The person asked for this turn, and sees where it stands; a member that waits doesn’t.
  join('m1')
  for (const event of [{ kind: 'user_echo', text: 'Go on' } as const, init()]) {
    lead.recordEvent(event)
  }
  expect(await restart()).toEqual([])
  expect(await restart(true)).toEqual([t.prompt.team.cutOff])
  // Nothing goes on before the person has opened it.
  lead.record.state = 'dormant'
  expect(holds.waitsFor(lead)).toBe('person')
  await Promise.all(registry.all().map(session => session.recorded()))
})

test('a member that a kill left without an assignment is taken back, and no other', () => {
  const { join, letters, mates, registry, instruct } = testTeam()
  for (const id of ['lead', 'empty', 'spoken', 'written', 'known']) join(id, 'dormant')
  instruct(registry.get('spoken')!)
  letters.deliver(registry.get('written')!, [letter('Build it', 'assignment', 'lead')])
  const ledger = { current: (id: string) => (id === 'known' ? ({} as TeamLedgerEntry) : null) }
  const left = neverAssigned({ mates, ledger }, registry.all())
  expect(left.map(({ record }) => record.id)).toEqual(['empty'])
})
