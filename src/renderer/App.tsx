import { Drawers } from './drawers/Drawers'
import { FocusPage } from './focus/FocusPage'
import { Cheatsheet } from './keys/Cheatsheet'
import { layerOf } from './navigation/layer'
import { useFirstWords } from './navigation/use-first-words'
import { useReturnFocus, useStartedFocus } from './navigation/use-return-focus'
import { OverviewPage } from './overview/OverviewPage'
import { NextApp } from './rooms/NextApp'
import { shownCard } from './store/shown-card'
import { useDispatch, useStore } from './store/use-store'
import { WindowRoot } from './WindowRoot'

export function App() {
  return (
    <WindowRoot>
      <Screen />
      <Drawers />
      <KeySheet />
    </WindowRoot>
  )
}

function Screen() {
  const nextUi = useStore(state => state.nextUi)
  const inFocus = useStore(state => shownCard(state) !== null)
  useReturnFocus(inFocus)
  useStartedFocus()
  useFirstWords()
  if (nextUi) return <NextApp />
  return inFocus ? <FocusPage /> : <OverviewPage />
}

function KeySheet() {
  const open = useStore(state => state.cheatsheet)
  const layer = useStore(layerOf)
  const dispatch = useDispatch()
  return (
    open && (
      <Cheatsheet layer={layer} onClose={() => dispatch({ type: 'cheatsheet', open: false })} />
    )
  )
}
