import { type ReactNode, useEffect, useState } from 'react'
import { Navigation } from './navigation/navigation'
import { NavigationContext } from './navigation/use-navigation'
import { Store } from './store/store'
import { StoreContext } from './store/use-store'

/** Makes what the whole window shares, once for the life of the page. */
export function WindowRoot({ children }: { children: ReactNode }) {
  const [store] = useState(() => new Store())
  const [navigation] = useState(() => new Navigation({ store, takeHistory: () => null }))
  useEffect(() => navigation.start(), [navigation])
  useEffect(() => {
    window.quorl.listSessions().then(
      cards => store.dispatch({ type: 'cards', cards }),
      () => {},
    )
    return window.quorl.onCards(cards => store.dispatch({ type: 'cards', cards }))
  }, [store])
  return (
    <StoreContext value={store}>
      <NavigationContext value={navigation}>{children}</NavigationContext>
    </StoreContext>
  )
}
