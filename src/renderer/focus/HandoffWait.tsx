import './focus.css'
import { Spinner } from '../motion/marks'

/** Stands in place of the composer while a session is handed over. */
export function HandoffWait({ name, text }: { name: string; text: string }) {
  return (
    <p className="handoff-wait muted" data-handoff={name}>
      <Spinner /> {text}
    </p>
  )
}
