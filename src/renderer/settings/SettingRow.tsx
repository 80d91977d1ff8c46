import type { ReactNode } from 'react'

interface SettingRowProps {
  /** The row's lasting handle. */
  id: string
  name: string
  note?: ReactNode
  control: ReactNode
  /** What else there is to say, under the note. */
  children?: ReactNode
}

/** One setting: what it is called and does, and at the right its control. */
export function SettingRow({ id, name, note, control, children }: SettingRowProps) {
  return (
    <div className="setting-row" data-setting-row={id}>
      <div>
        <b>{name}</b>
        {note && <p className="note">{note}</p>}
        {children}
      </div>
      {control}
    </div>
  )
}
