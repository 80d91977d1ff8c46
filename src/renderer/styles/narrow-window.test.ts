import { expect, test } from 'vitest'
import { openGallery } from '../../../test/window/run/for-tests'

const gallery = openGallery()

test.each(['overview/busy', 'session/held', 'session/running', 'dialogs/new-session'])(
  'in a narrow window everything of %s can be pressed, in both languages',
  async scene => {
    for (const locale of ['ja', 'en'] as const) {
      const page = await gallery.show(scene, { locale, width: 940, height: 700 })
      await page.locator('button').first().waitFor()
      const outside = await page.evaluate(() =>
        [...document.querySelectorAll('button, input, textarea')]
          // These scroll sideways.
          .filter(control => !control.closest('.repo-tabs'))
          .filter(control => {
            const { left, right } = control.getBoundingClientRect()
            return left < 0 || right > innerWidth
          })
          .map(control => control.textContent),
      )
      expect(outside, locale).toEqual([])
    }
  },
)
