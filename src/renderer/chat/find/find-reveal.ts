import { createContext, useContext, useEffect } from 'react'
import type { ChatItem } from '../../../shared/session/chat-item'

/** The item that holds the hit to which the reader went. */
export const FindItem = createContext<string | null>(null)

/** The same, when the hit is in a part of it that is hidden. */
export const FindReveal = createContext<string | null>(null)

/** Opens the row for that hit; it stays open when the search closes. */
export function useFindReveal(id: string, setOpen: (open: boolean) => void): void {
  const wanted = useContext(FindReveal) === id
  useEffect(() => {
    if (wanted) setOpen(true)
  }, [wanted, setOpen])
}

/** The same for a run that hides whole items. */
export function useFindInRun(items: readonly ChatItem[], setOpen: (open: boolean) => void): void {
  const found = useContext(FindItem)
  const wanted = found !== null && items.some(({ id }) => id === found)
  useEffect(() => {
    if (wanted) setOpen(true)
  }, [wanted, setOpen])
}
