import { t } from '../../shared/i18n'
import { Switch, type SwitchProps } from '../switch/Switch'

/** Whether the application carries what the user sends through to the pull request. */
export function ConciergeSwitch(props: SwitchProps) {
  return (
    <Switch
      {...props}
      data-concierge="switch"
      className="concierge-switch"
      name={t.concierge.name}
      title={props.on ? t.concierge.switchOn : t.concierge.switchOff}
    />
  )
}
