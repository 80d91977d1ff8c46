import { useState } from 'react'
import type { QuorlApi } from '../../shared/api-spec'
import { isNextUi } from './appearance'

type Api = Pick<QuorlApi, 'setNextUi' | 'getNextUi'>

/**
 * The switch between the layouts. The page is drawn anew for it: parts that differ have already
 * chosen how they look.
 */
export function useNextUiSwitch(
  api: Api,
  root: HTMLElement,
  reload: () => void,
  onFail: () => void,
): { on: boolean; set(next: boolean): Promise<void> } {
  const [on, setOn] = useState(() => isNextUi(root))
  return {
    on,
    async set(next) {
      setOn(next)
      if (await saveNextUi(api, next)) {
        reload()
      } else {
        setOn(!next)
        onFail()
      }
    },
  }
}

/** The main process answers also when it couldn't write, so only asking again tells. */
async function saveNextUi(api: Api, next: boolean): Promise<boolean> {
  try {
    await api.setNextUi(next)
    return (await api.getNextUi()) === next
  } catch {
    return false
  }
}
