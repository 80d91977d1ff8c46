import { expect, test, vi } from 'vitest'
import { writing } from '../../shared/session/test-events'
import type { Unsent } from '../../shared/session/unsent'
import { typed } from '../chat/composer/draft'
import { Drafts } from './drafts'

test.each([
  ['nothing', null, 'Half a tea'],
  ['half a text', writing('Half a milk', { hold: true }), 'Half a milk\n\nHalf a tea'],
])('what is written before %s was found is kept', async (_, found, whole) => {
  const saved: Unsent[] = []
  let answer = (_: Unsent | null) => {}
  const getUnsent = () => new Promise<Unsent | null>(done => (answer = done))
  const saveUnsent = (_: string, now: Unsent) => saved.push(now)
  vi.stubGlobal('window', { quorl: { getUnsent, saveUnsent } })

  const draft = new Drafts().of('s1')
  draft.change(now => typed(now, 'Half a tea', 10))
  answer(found)
  await vi.waitFor(() => expect(saved).toEqual([writing(whole, found?.hold && { hold: true })]))
  expect(draft.get().text).toBe(whole)
})
