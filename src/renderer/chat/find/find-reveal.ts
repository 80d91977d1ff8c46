import { createContext, useContext, useEffect } from 'react'

/** The row whose hidden part holds the hit that the reader went to. */
export const FindReveal = createContext<string | null>(null)

/** Opens the row for that hit; it stays open when the search closes. */
export function useFindReveal(id: string, setOpen: (open: boolean) => void): void {
  const wanted = useContext(FindReveal) === id
  useEffect(() => {
    if (wanted) setOpen(true)
  }, [wanted, setOpen])
}
