import { createContext, useContext } from 'react'
import type { Navigation } from './navigation'

export const NavigationContext = createContext<Navigation | null>(null)

/** The same object as long as the page lives; its functions may be handed on alone. */
export function useNavigation(): Navigation {
  const navigation = useContext(NavigationContext)
  if (!navigation) throw new Error('This is drawn outside of the window’s root')
  return navigation
}
