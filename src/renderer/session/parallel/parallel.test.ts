import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../../test/window/run/for-tests'
import type { ParallelWork } from '../../../shared/session/parallel-tasks'

const gallery = openGallery()
const { calls, hold, settle, change } = gallery
let page: Page

const row = (text: string) => page.locator('[data-parallel="item"]').filter({ hasText: text })

test('a stop stays under way while another task ends, and the chosen report stays open', async () => {
  page = await gallery.show('parallel/both')
  await page.getByRole('button', { name: 'Find what prints' }).click()
  await page.getByRole('heading', { name: 'Where prices are printed' }).waitFor()
  await hold('stopBackgroundTask')
  await row('Read every place').locator('button').click()

  await page.evaluate(async () => {
    const { running, settled } = await window.quorl.parallelWork('shown')
    const [ended, ...others] = running as [ParallelWork['running'][0]]
    const row = {
      outcome: 'completed',
      summary: '',
      outputFile: '',
      outputSeq: null,
      durationMs: 1,
    }
    const answer = { running: others, settled: [{ ...row, task: ended }, ...settled] }
    window.fake.answer({ parallelWork: answer as ParallelWork })
  })
  await change({ parallelUnread: 1 })
  await row('npm run dev').waitFor({ state: 'detached' })
  expect(await row('Read every place').locator('button').isDisabled()).toBe(true)
  expect(await page.getByRole('heading', { name: 'Where prices are printed' }).count()).toBe(1)

  await settle({ ok: false, error: 'The request timed out' })
  await row('The request timed out').waitFor()
  await row('Read every place').locator('button').click()
  await settle({ ok: true, error: null })
  await row('Stopped').waitFor()
  expect(await row('Stopped').locator('button').count()).toBe(0)
})

test('what has finished is seen at once, which costs one more round and no more', async () => {
  page = await gallery.show('parallel/settled')
  await page.locator('[data-parallel="hint"]').waitFor()
  const before = (await calls('parallelWork')).length
  await page.evaluate(async () => {
    const cards = await window.quorl.listSessions()
    window.fake.answer({ markParallelSeen: () => window.fake.push('onCards', cards) })
  })
  await change({ parallelUnread: 2 })
  await page.waitForTimeout(2500)
  expect((await calls('parallelWork')).length).toBe(before + 2)
})
