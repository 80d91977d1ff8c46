import { t } from '../../shared/i18n'
import { type Binding, bindingsFor, type Command, type Layer, notesFor } from '../../shared/keymap'
import { ROOMS } from '../../shared/rooms/rooms'
import { tabRows } from '../../shared/session/tabs'

interface SheetRow {
  key: string
  hint: string
  label: string
}

/** Only what works on this screen. `idle`: commands that have nothing to do at the moment. */
export function sheetRows(layer: Layer, idle: Command[] = []): SheetRow[] {
  return [
    ...bindingsFor(layer)
      .filter(({ command }) => !idle.includes(command))
      .flatMap(rowsOf),
    ...notesFor(layer).map(row => ({ key: `note:${row.hint}`, ...row })),
  ]
}

function rowsOf(binding: Binding): SheetRow[] {
  const { command, hint, keys } = binding
  switch (command) {
    case 'switchRoom':
      return ROOMS.map((room, index) => ({
        key: `room:${keys[index]}`,
        hint: `⌘${keys[index]}`,
        label: t.nextShell.keys.toRoom[room],
      }))
    case 'selectTab':
      return tabRows().map(row => ({ ...row, key: `tab:${row.key}` }))
    default:
      return [{ key: command, hint, label: bindingLabel(command) }]
  }
}

function bindingLabel(command: Command): string {
  switch (command) {
    case 'switchRoom':
      return t.nextShell.keys.switchRoom
    case 'moveRow':
    case 'openPickedRow':
      return t.nextSessions.keys[command]
    case 'pickOption':
      return t.nextChat.keys.pickOption
    case 'stepTab':
      return t.nextSession.keys.stepTab
    case 'workBoard':
      return t.workBoard.key
    default:
      return t.keys.command[command]
  }
}
