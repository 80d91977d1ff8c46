import type { ContextMenuParams, MenuItemConstructorOptions as Item } from 'electron'
import { t } from '../../../shared/i18n'

type Role = keyof typeof t.menu.roles

/** Electron's own entries do their work, but are always in English. */
const entry = (role: Role): Item => ({ role, label: t.menu.roles[role] })
const LINE: Item = { type: 'separator' }

/** Electron's own menu has "Reload" at ⌘R: it would throw away what stands half written. */
export function menuBar(): Item[] {
  const { menu } = t
  const substitutions: Role[] = ['toggleSmartQuotes', 'toggleSmartDashes', 'toggleTextReplacement']
  return [
    {
      role: 'appMenu',
      submenu: [
        entry('about'),
        LINE,
        entry('services'),
        LINE,
        ...(['hide', 'hideOthers', 'unhide'] as const).map(entry),
        LINE,
        entry('quit'),
      ],
    },
    { role: 'fileMenu', label: menu.file, submenu: [entry('close')] },
    {
      role: 'editMenu',
      label: menu.edit,
      submenu: [
        entry('undo'),
        entry('redo'),
        LINE,
        ...(['cut', 'copy', 'paste', 'pasteAndMatchStyle', 'delete', 'selectAll'] as const).map(
          entry,
        ),
        LINE,
        {
          label: menu.substitutions,
          submenu: [entry('showSubstitutions'), LINE, ...substitutions.map(entry)],
        },
        { label: menu.speech, submenu: [entry('startSpeaking'), entry('stopSpeaking')] },
      ],
    },
    {
      role: 'viewMenu',
      label: menu.view,
      submenu: [
        ...(['resetZoom', 'zoomIn', 'zoomOut'] as const).map(entry),
        LINE,
        entry('togglefullscreen'),
      ],
    },
    {
      role: 'windowMenu',
      label: menu.window,
      submenu: [entry('minimize'), entry('zoom'), LINE, entry('front')],
    },
  ]
}

type Place = Pick<
  ContextMenuParams,
  'dictionarySuggestions' | 'editFlags' | 'isEditable' | 'linkURL' | 'selectionText'
>

/** What a right click offers at a place; nothing where there is nothing to do. */
export function contextMenu(
  { dictionarySuggestions, editFlags, isEditable, linkURL, selectionText }: Place,
  { correct, copy }: { correct(word: string): void; copy(text: string): void },
): Item[] {
  const suggestions = dictionarySuggestions.map(
    (word): Item => ({ label: word, click: () => correct(word) }),
  )
  // The page's own addresses lead nowhere outside of it.
  const link: Item[] = /^(https?|mailto):/.test(linkURL)
    ? [{ label: t.menu.copyLink, click: () => copy(linkURL) }]
    : []
  const text: Item[] = isEditable
    ? [
        { ...entry('cut'), enabled: editFlags.canCut },
        { ...entry('copy'), enabled: editFlags.canCopy },
        { ...entry('paste'), enabled: editFlags.canPaste },
      ]
    : selectionText.trim() !== ''
      ? [entry('copy')]
      : []
  return [suggestions, link, text]
    .filter(group => group.length > 0)
    .flatMap((group, at) => (at === 0 ? group : [LINE, ...group]))
}
