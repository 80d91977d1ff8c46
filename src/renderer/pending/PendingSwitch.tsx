import { t } from '../../shared/i18n'
import { Switch, type SwitchProps } from '../switch/Switch'

/** Whether ⌘⏎ holds an instruction instead of sending it. */
export function PendingSwitch(props: SwitchProps) {
  return (
    <Switch
      {...props}
      data-pending="switch"
      className="pending-switch"
      name={t.pending.name}
      title={props.on ? t.pending.switchOn : t.pending.switchOff}
    />
  )
}
