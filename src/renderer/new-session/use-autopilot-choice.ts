import { useEffect, useState } from 'react'
import { t } from '../../shared/i18n'

/** The Autopilot's switch before there is a session: it goes back when GitHub is out of reach. */
export function useAutopilotChoice(repoPath: string | null) {
  const [on, setOn] = useState(false)
  const [lack, setLack] = useState<{ repoPath: string; text: string } | null>(null)
  useEffect(() => {
    if (!on || repoPath === null) return
    let isAsked = true
    setLack(null)
    window.quorl.githubLack(repoPath).then(
      text => {
        if (!isAsked || text === null) return
        setOn(false)
        setLack({ repoPath, text })
      },
      () => {},
    )
    return () => {
      isAsked = false
    }
  }, [on, repoPath])
  const staysOff = lack?.repoPath === repoPath ? t.concierge.noGithub(lack.text) : null
  return { on, setOn, staysOff }
}
