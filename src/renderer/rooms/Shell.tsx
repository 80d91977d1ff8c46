import './shell.css'
import type { ReactNode } from 'react'
import type { Room } from '../../shared/rooms/rooms'
import { useScrollingMarks } from './use-scrolling-marks'

interface ShellProps {
  room: Room
  side: ReactNode
  main: ReactNode
  /** A session stands in the middle, and not the list of a room. */
  inside: boolean
}

/**
 * The frame of the new layout: the left column, and what the window is about. A drawer that belongs to
 * a session is a third column (`.drawer.beside` at the end of `main`): the page makes room for it.
 */
export function Shell({ room, side, main, inside }: ShellProps) {
  useScrollingMarks()
  return (
    <div className={inside ? 'frame inside' : 'frame'}>
      <div className="side">{side}</div>
      <div className="middle" data-room={room}>
        {main}
      </div>
    </div>
  )
}
