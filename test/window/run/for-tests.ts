import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import { Gallery, type ShowOptions } from './gallery'

/**
 * The window's scenes for the tests of one file, in one browser. A test fails too when its scene
 * reported an error.
 */
export function openGallery(): { show(scene: string, options?: ShowOptions): Promise<Page> } {
  // Browsers take their time on a busy machine.
  vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })
  let gallery: Gallery | undefined
  beforeAll(async () => {
    gallery = await Gallery.open()
  })
  afterEach(() => {
    expect(gallery?.errors.splice(0)).toEqual([])
  })
  afterAll(() => gallery?.close())
  return {
    show(scene, options) {
      if (!gallery) throw new Error('The gallery opens before the first test')
      return gallery.show(scene, options)
    },
  }
}
