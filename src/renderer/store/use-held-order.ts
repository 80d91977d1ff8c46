import { type RefObject, useEffect, useEffectEvent } from 'react'
import { useDispatch } from './use-store'

/** A row that is one large button only opens: what it holds beside that can cost work. */
const BUTTON = 'button:not([data-row])'

/** Keeps the rows of a list, given by their keys, where they are while the pointer is over their buttons. */
export function useHeldOrder(list: RefObject<HTMLElement | null>, order: string[]): void {
  const dispatch = useDispatch()
  const hold = useEffectEvent(() => dispatch({ type: 'holdOrder', order }))

  useEffect(() => {
    const own = list.current
    const release = () => dispatch({ type: 'holdOrder', order: null })
    const follow = ({ target }: Event) => {
      if (target instanceof Element && target.closest(BUTTON)) hold()
      else release()
    }
    own?.addEventListener('pointerover', follow)
    own?.addEventListener('pointerleave', release)
    return () => {
      own?.removeEventListener('pointerover', follow)
      own?.removeEventListener('pointerleave', release)
      release()
    }
  }, [list, dispatch])
}
