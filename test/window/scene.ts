import type { ReactNode } from 'react'
import type { Locale } from '../../src/shared/i18n'
import type { Theme } from '../../src/shared/shell/theme'
import type { Answers, FakeQuorl } from './fake-quorl'

/** One thing to look at, or to try out in a test. */
export interface Scene {
  /** What the main process answers, where it isn't what an untouched application would. */
  answers?: Answers
  /** The only layout that has it; most scenes are drawn in both. */
  layout?: 'old' | 'next'
  draw(fake: FakeQuorl): ReactNode
}

/** What a file in `scenes` exports as `scenes`; "dialog" in `kit.tsx` is called "kit/dialog". */
export type Scenes = Record<string, Scene>

export interface Look {
  locale: Locale
  theme: Theme
}
