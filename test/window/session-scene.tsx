import { useEffect } from 'react'
import { isNextUi } from '../../src/renderer/appearance/appearance'
import { FocusPage } from '../../src/renderer/focus/FocusPage'
import { useNavigation } from '../../src/renderer/navigation/use-navigation'
import { NextApp } from '../../src/renderer/rooms/NextApp'
import { useDrafts } from '../../src/renderer/session/drafts'
import { WindowRoot } from '../../src/renderer/WindowRoot'
import type { CardData } from '../../src/shared/session/card'
import type { TabKey } from '../../src/shared/session/tabs'
import { makeCard } from './cards'
import type { Answers } from './fake-quorl'
import type { Scene } from './scene'
import { usePresses } from './use-presses'

export type Draft = ReturnType<ReturnType<typeof useDrafts>['of']>

interface Opening {
  /** Chosen as by a click. */
  tab?: TabKey
  /** A button that is pressed as soon as it is there. */
  press?: string
  /** What stands in the composer. */
  write?(draft: Draft): void
}

const OTHER = makeCard({ sessionId: 'other', title: 'Search finds archived orders' })

/** The screen of the session "shown", beside which there is another one, "other". */
export function sessionScene(
  card: Partial<CardData>,
  answers: Answers = {},
  opening: Opening = {},
): Scene {
  const shown = makeCard({
    sessionId: 'shown',
    title: 'Prices with tax in the cart',
    accountLabel: 'Work',
    context: { percent: 42, totalTokens: 84_000, maxTokens: 200_000 },
    ...card,
  })
  return {
    answers: { listSessions: [shown, OTHER], ...answers },
    draw: () => (
      <WindowRoot>
        <Opened id={shown.sessionId} {...opening} />
        <ShownPage />
      </WindowRoot>
    ),
  }
}

/** The page of the session on the screen, in the layout that is on. */
export function ShownPage() {
  return isNextUi(document.documentElement) ? <NextApp /> : <FocusPage />
}

function Opened({ id, tab, press, write }: Opening & { id: string }) {
  const { openWhenListed } = useNavigation()
  const draft = useDrafts().of(id)
  useEffect(() => {
    openWhenListed(id)
    write?.(draft)
  }, [id, write, openWhenListed, draft])
  usePresses(tab && `[data-tab="${tab}"]`, press)
  return null
}
