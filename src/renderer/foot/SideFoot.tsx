import './foot.css'
import { t } from '../../shared/i18n'
import { ToolButton } from '../name-tag/ToolButton'
import { useSetupAttention } from '../notices/use-setup-attention'
import { useDispatch, useStore } from '../store/use-store'
import { sessionsIn } from '../trash/find-session'
import { FootAccount } from './FootAccount'
import { FootNotices } from './FootNotices'

/** The foot of the left column, on every screen of the new layout. */
export function SideFoot() {
  return (
    <div className="foot">
      <FootNotices />
      <FootAccount />
      <fieldset className="foot-tools" aria-label={t.nextSideA.foot.tools}>
        <SettingsTool />
        <TrashTool />
        <WorktimeTool />
      </fieldset>
    </div>
  )
}

/** Leads to what the application needs and this Mac lacks, if there is anything. */
function SettingsTool() {
  const attention = useSetupAttention()
  const dispatch = useDispatch()
  return (
    <ToolButton
      side="above"
      icon="settings"
      name={attention ? t.setup.buttonAttention : t.setup.buttonLabel}
      data-setup="open"
      data-setup-attention={attention || undefined}
      onClick={() => dispatch({ type: 'appSettings', page: attention ? 'setup' : 'general' })}
    >
      {attention && <i className="foot-dot" />}
    </ToolButton>
  )
}

function TrashTool() {
  const count = useStore(state => sessionsIn(state.trash?.items ?? []).length)
  const dispatch = useDispatch()
  return (
    <ToolButton
      side="above"
      icon="trash"
      name={t.trash.openAria(count)}
      data-trash="open"
      data-trash-count={count}
      onClick={() => dispatch({ type: 'drawer', drawer: { name: 'trash' } })}
    >
      {count > 0 && count}
    </ToolButton>
  )
}

function WorktimeTool() {
  const dispatch = useDispatch()
  return (
    <ToolButton
      side="above"
      icon="clock"
      name={t.worktime.open}
      data-worktime="open"
      onClick={() => dispatch({ type: 'drawer', drawer: { name: 'worktime' } })}
    />
  )
}
