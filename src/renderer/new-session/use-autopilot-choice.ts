import { useEffect, useEffectEvent, useState } from 'react'
import { t } from '../../shared/i18n'

/** The Autopilot's switch before there is a session: it goes back when GitHub is out of reach. */
export function useAutopilotChoice(repoPath: string | null, reject: (reason: string) => void) {
  const [on, setOn] = useState(false)
  const refuse = useEffectEvent((lack: string) => {
    setOn(false)
    reject(t.concierge.noGithub(lack))
  })
  useEffect(() => {
    if (!on || repoPath === null) return
    let isAsked = true
    window.quorl.githubLack(repoPath).then(
      lack => {
        if (isAsked && lack !== null) refuse(lack)
      },
      () => {},
    )
    return () => {
      isAsked = false
    }
  }, [on, repoPath])
  return [on, setOn] as const
}
