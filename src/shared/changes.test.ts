import { beforeAll, expect, test } from 'vitest'
import { type Carryout, defaultStation, toRails, toStations } from './changes'
import { setLocale } from './i18n'

const pr = (number: number, state: Carryout['prs'][number]['state']) => ({
  number,
  state,
  title: '',
  url: '',
})
const OPEN = { prs: [pr(12, 'open')], prError: null }
const NONE = { prs: [], prError: null }

beforeAll(() => setLocale('en'))

test.each<[Carryout, string, string, string]>([
  [{ uncommitted: 2, commits: 3, unpushed: 1, ...OPEN }, '2! 3! 1! #12!open', '-- -- ==', 'local'],
  [{ uncommitted: 0, commits: 3, unpushed: 0, ...OPEN }, '0 3! 0 #12!open', '== == ==', 'commits'],
  [{ uncommitted: 0, commits: 3, unpushed: 3, ...NONE }, '0 3! 3! —PR', '== -- --', 'unpushed'],
  [{ uncommitted: 0, commits: 0, unpushed: 0, ...NONE }, '0 0 0 —PR', '== == --', 'pr'],
  // What couldn't be counted holds nothing, and is no 0 either.
  [
    { uncommitted: 0, commits: null, unpushed: null, prs: [], prError: 'offline' },
    '0 ? ? ?PR',
    '== -- --',
    'pr',
  ],
  [
    {
      uncommitted: 0,
      commits: 1,
      unpushed: 0,
      prs: [pr(15, 'merged'), pr(9, 'closed')],
      prError: null,
    },
    '0 1! 0 #15!merged',
    '== == ==',
    'commits',
  ],
])('the track of %j', (carryout, stations, rails, chosen) => {
  const said = toStations(carryout).map(
    ({ station, count, label, waiting }) =>
      count + (waiting ? '!' : '') + (station === 'pr' ? label : ''),
  )
  expect(said.join(' ')).toBe(stations)
  expect(
    toRails(carryout)
      .map(done => (done ? '==' : '--'))
      .join(' '),
  ).toBe(rails)
  expect(defaultStation(carryout)).toBe(chosen)
})
