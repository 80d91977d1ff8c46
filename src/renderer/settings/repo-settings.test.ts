import { beforeEach, expect, test, vi } from 'vitest'
import { FakeQuorl } from '../../../test/window/fake-quorl'
import type { ActionResult } from '../../shared/result'
import { Store } from '../store/store'
import { loadRepoSettings, saveRepoSetting } from './repo-settings'

const SHOP = '/code/acme/shop'
const APP = '/code/acme/app'

let store: Store
let stored: Record<string, number>
const toasts: string[] = []
const settled = () => new Promise(resolve => setTimeout(resolve, 0))
const limit = () => store.getState().repoSettings?.values.teamMaxMembers

/** A saving that ends when the test says so. */
function saving() {
  let end: (result: ActionResult) => void = () => {}
  const answer = new Promise<ActionResult>(resolve => {
    end = resolve
  })
  const shown = saveRepoSetting(SHOP, 'teamMaxMembers', answer, {
    store,
    notify: (_, text) => toasts.push(text),
  })
  return { end, shown }
}

beforeEach(async () => {
  toasts.length = 0
  stored = { [SHOP]: 3, [APP]: 8 }
  const fake = new FakeQuorl({ teamMaxMembers: repoPath => stored[repoPath] ?? 0 })
  vi.stubGlobal('window', { quorl: fake.api })
  store = new Store()
  store.dispatch({ type: 'appSettings', page: 'repo:team' })
  loadRepoSettings(SHOP, store)
  await settled()
})

test('a saved setting is read again, a refused one is explained where it was made', async () => {
  const first = saving()
  stored[SHOP] = 5
  first.end({ ok: true })
  expect(await first.shown).toEqual({ ok: true })
  await settled()
  expect(limit()).toBe(5)
  const second = saving()
  second.end({ ok: false, reason: 'no' })
  expect(await second.shown).toEqual({ ok: false, reason: 'no' })
  expect(toasts).toEqual([])
})

test('what ends after the user went on to another repository changes nothing there', async () => {
  const saved = saving()
  const refused = saving()
  loadRepoSettings(APP, store)
  expect(limit()).toBeUndefined()
  saved.end({ ok: true })
  refused.end({ ok: false, reason: 'the file is locked' })
  expect(await Promise.all([saved.shown, refused.shown])).toEqual([null, null])
  await settled()
  expect(limit()).toBe(8)
  expect(toasts).toEqual(['the file is locked'])
})

test('the refusal of an earlier choice doesn’t stand under the newer one', async () => {
  const earlier = saving()
  const newer = saving()
  newer.end({ ok: true })
  earlier.end({ ok: false, reason: 'no' })
  expect(await earlier.shown).toBeNull()
  expect(await newer.shown).toEqual({ ok: true })
  expect(toasts).toEqual(['no'])
})

test('a refusal after the drawer was closed is still told', async () => {
  const late = saving()
  store.dispatch({ type: 'drawer', drawer: null })
  late.end({ ok: false, reason: 'no' })
  await late.shown
  expect(toasts).toEqual(['no'])
})

test('a setting that can’t be read says why, and one that can is shown after all', async () => {
  const reading = vi.spyOn(window.quorl, 'teamMaxMembers')
  reading.mockRejectedValueOnce(new Error('the file is locked'))
  loadRepoSettings(APP, store)
  await settled()
  expect(limit()).toBeUndefined()
  expect(store.getState().repoSettings?.failures).toMatchObject({
    teamMaxMembers: 'the file is locked',
  })
  loadRepoSettings(APP, store)
  await settled()
  expect(limit()).toBe(8)
})
