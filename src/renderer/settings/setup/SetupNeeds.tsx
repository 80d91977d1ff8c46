import './setup.css'
import { type ReactNode, useEffect } from 'react'
import { t } from '../../../shared/i18n'
import { isNeeded, type SetupItem, toSetupItems } from '../../../shared/shell/setup-items'
import { useDispatch, useStore } from '../../store/use-store'
import { defaultViewOf } from '../../usage/account-usage'
import { Fix } from './SetupDetail'
import { SetupMark } from './SetupMark'

/** Stands where the first session will: what has to be there before it, else the children. */
export function SetupNeeds({ children }: { children: ReactNode }) {
  const setup = useStore(state => state.setup)
  // Sessions may run on another account than the one of the user's own `claude`.
  const canRun = useStore(({ accounts }) => defaultViewOf(accounts)?.ready === true)
  const items = setup ? toSetupItems(setup).filter(isNeeded) : []
  const needed = items.filter(({ key }) => key !== 'claude-login' || !canRun)
  return needed.length > 0 ? <Needs items={needed} /> : children
}

function Needs({ items }: { items: SetupItem[] }) {
  useLookAgain()
  return (
    <section className="setup-needs" data-setup="needs">
      <header>
        <h2>{t.setup.first.title}</h2>
        <p className="note">{t.setup.first.note}</p>
      </header>
      <dl>
        {items.map(({ key, title, state, now, fix }) => (
          <div key={key} data-setup-item={key}>
            <dt>
              <SetupMark state={state} silent />
              <b>{title}</b>
              <span className="note">{now}</span>
            </dt>
            <dd>{fix && <Fix fix={fix} />}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}

/** Whoever comes back may have installed something. */
function useLookAgain(): void {
  const dispatch = useDispatch()
  useEffect(() => {
    const look = () => {
      window.quorl.getSetupStatus().then(
        probe => dispatch({ type: 'setup', probe }),
        () => {},
      )
    }
    window.addEventListener('focus', look)
    return () => window.removeEventListener('focus', look)
  }, [dispatch])
}
