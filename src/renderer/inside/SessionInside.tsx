import './inside.css'
import type { ReactNode } from 'react'
import type { CardData } from '../../shared/session/card'
import { SessionOverlays } from '../session/SessionOverlays'
import { SessionTabBody } from '../session/SessionTabBody'
import { useShownCard } from '../session/use-focused'
import { useSessionPage } from '../session/use-session-page'
import { DropBand, LinkVeil } from '../session/veils'
import { InsideDock } from './InsideDock'
import { InsideHead, type InsideHeadProps } from './InsideHead'
import { InsideTabs } from './InsideTabs'

/** What the page of a team adds to that of its sessions. */
interface SessionInsideProps extends InsideHeadProps {
  /** Stands under the heading. */
  band?: ReactNode
}

/** The page of the session on the screen, in the new layout. It stays the same for the next one. */
export function SessionInside(props: SessionInsideProps) {
  const card = useShownCard()
  return card && <Page card={card} {...props} />
}

function Page({ card, band, ...head }: SessionInsideProps & { card: CardData }) {
  const page = useSessionPage(card)
  const { controls } = page
  return (
    <>
      <main
        className="page session-inside"
        data-session-inside={card.sessionId}
        {...page.dropHandlers}
      >
        <InsideHead card={card} page={page} {...head} />
        {band}
        {!controls.isPending && (
          <InsideTabs card={card} tab={controls.tab} onSelect={controls.selectTab} />
        )}
        <div className="inside-body">
          <SessionTabBody card={card} controls={controls} items={page.items} look="next" />
          <LinkVeil />
        </div>
        <InsideDock card={card} page={page} />
        {page.dropping && <DropBand />}
      </main>
      {/* A drawer is a column beside the page. */}
      <SessionOverlays card={card} controls={controls} />
    </>
  )
}
