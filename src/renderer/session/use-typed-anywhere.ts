import { useEffect, useEffectEvent } from 'react'
import { matchBinding } from '../../shared/keymap'
import { focusQuestion } from '../chat/rows/focus-question'
import { isWriting } from '../keys/is-writing'
import { hasOwnKeys } from '../keys/own-keys'
import { isModalOpen } from '../modal/open-dialogs'
import { layerOf } from '../navigation/layer'
import { useGetState } from '../store/use-store'

/**
 * What is typed where nothing takes it goes into the box, from the first letter on. In the new layout
 * the digits go to an open question.
 */
export function useTypedAnywhere(focusBox: () => void): void {
  const getState = useGetState()
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || isModalOpen() || !isWriting(event)) return
    const target = event.target instanceof Element ? event.target : document.body
    // The session of a row that was just reached may not be on the screen yet.
    if (hasOwnKeys(target) || target.closest('[data-row]:not([aria-current])')) return
    const picks = matchBinding(event, layerOf(getState()))?.command === 'pickOption'
    const question = picks && focusQuestion()
    if (!question) return focusBox()
    // The card itself had it before.
    if (question.contains(target)) return
    event.preventDefault()
    question.dispatchEvent(new KeyboardEvent('keydown', { ...keyOf(event), bubbles: true }))
  })
  useEffect(() => {
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}

const keyOf = ({ key, repeat }: KeyboardEvent) => ({ key, repeat, cancelable: true })
