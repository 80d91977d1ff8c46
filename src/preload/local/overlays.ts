import type {
  FilesOverlay,
  FromPage,
  Listing,
  NotificationOverlay,
  Overlay,
  QuestionOverlay,
} from '../../shared/frame/messages'
import { t } from '../../shared/i18n'
import { words } from './words'

/** As long as a desktop shows a banner. */
const BANNER_MS = 5000
/** More than this would hide the page: the oldest makes room. */
const BANNERS_MAX = 3

const STYLE = `
  .frame-dialog, .frame-banner, .frame-cover {
    font: 13px/1.5 system-ui, sans-serif; color: #1d1d1f; background: #f6f6f7;
    border: 1px solid #0003; border-radius: 10px; box-shadow: 0 12px 40px #0006;
    box-sizing: border-box;
  }
  .frame-dialog { width: min(420px, 90vw); padding: 20px; margin: 12vh auto auto; }
  .frame-dialog::backdrop { background: #0005; }
  .frame-dialog h2, .frame-banner strong { font-size: 13px; font-weight: 600; margin: 0 0 6px; }
  .frame-dialog :is(h2, p), .frame-banner * { color: inherit; font-family: inherit; }
  .frame-dialog p { margin: 0 0 16px; white-space: pre-line; }
  .frame-dialog input, .frame-dialog select {
    font: inherit; width: 100%; margin-bottom: 10px; padding: 4px 6px; box-sizing: border-box;
    color: inherit; background: #fff; border: 1px solid #0004; border-radius: 5px;
  }
  .frame-dialog footer { display: flex; justify-content: flex-end; gap: 8px; }
  .frame-dialog button, .frame-cover button {
    font: inherit; color: inherit; padding: 4px 14px; background: #fff;
    border: 1px solid #0004; border-radius: 6px;
  }
  .frame-dialog :focus-visible, .frame-cover :focus-visible { outline: 2px solid #0a66d8; }
  .frame-banners {
    position: fixed; inset: 112px 24px auto auto; width: 264px; padding: 0; border: 0;
    background: none; display: grid; gap: 8px; overflow: visible; margin: 0;
  }
  .frame-banner { display: block; width: 100%; text-align: left; padding: 10px 14px; }
  .frame-banner strong, .frame-banner span { display: block; overflow-wrap: anywhere; }
  .frame-banner span:last-child {
    display: -webkit-box; -webkit-line-clamp: 2; -webkit-box-orient: vertical; overflow: hidden;
  }
  .frame-cover {
    position: fixed; inset: 0; width: 100vw; height: 100vh; max-width: none; max-height: none;
    border-radius: 0; border: 0; place-content: center; justify-items: center;
  }
  .frame-cover[open] { display: grid; gap: 12px; }
`

let styled = false

function addStyle(): void {
  if (styled) return
  styled = true
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(STYLE)
  document.adoptedStyleSheets.push(sheet)
}

function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  text = '',
  className = '',
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag)
  element.textContent = text
  if (className) element.className = className
  return element
}

/** Hides the page for good: nothing on it works any more. */
export function cover(text: string, button?: string, press?: () => void): void {
  addStyle()
  const dialog = make('dialog', '', 'frame-cover')
  dialog.dataset.frameCover = ''
  dialog.append(make('p', text))
  dialog.addEventListener('cancel', event => event.preventDefault())
  if (button && press) {
    const action = make('button', button)
    action.onclick = press
    dialog.append(action)
  }
  document.body.append(dialog)
  dialog.showModal()
}

/** What a desktop draws over its windows. Everything stands in the browser's top layer. */
export class Overlays {
  private readonly drawn = new Map<number, HTMLElement>()
  private banners: HTMLElement | null = null

  constructor(private readonly tell: (message: FromPage) => void) {}

  draw(overlay: Overlay): void {
    addStyle()
    if (overlay.kind === 'notification') this.notify(overlay)
    else if (overlay.kind === 'question') this.ask(overlay)
    else this.pick(overlay)
  }

  remove(id: number): void {
    const element = this.drawn.get(id)
    // Closing gives the focus back to where it was.
    if (element instanceof HTMLDialogElement) element.close()
    element?.remove()
    this.drawn.delete(id)
    if (this.banners?.childElementCount === 0) this.banners.hidePopover()
  }

  list(id: number, listing: Listing): void {
    const dialog = this.drawn.get(id)
    if (dialog) fill(dialog, listing)
  }

  private ask(question: QuestionOverlay): void {
    const press = (button: number) => this.tell(['pressed', question.id, button])
    const dialog = this.dialog(question.id, question.kind, () => press(question.cancelId))
    const buttons = question.buttons.map((label, index) => {
      const button = make('button', label)
      button.autofocus = index === question.defaultId
      button.onclick = () => press(index)
      return button
    })
    const footer = make('footer')
    // The first button stands last, where a desktop puts what the question is about.
    footer.append(...buttons.toReversed())
    dialog.append(make('h2', question.message), make('p', question.detail), footer)
    dialog.showModal()
  }

  private pick({ id, kind, listing }: FilesOverlay): void {
    const pick = (paths: string[]) => this.tell(['picked', id, paths])
    const dialog = this.dialog(id, kind, () => pick([]))
    const folder = make('input')
    folder.name = 'folder'
    folder.spellcheck = false
    folder.ariaLabel = words().folder
    folder.onchange = () => this.tell(['list', id, folder.value])
    const files = make('select')
    files.multiple = true
    files.size = 12
    files.autofocus = true
    files.ariaLabel = words().files

    const open = () => {
      const chosen = [...files.selectedOptions]
      const into = chosen.find(option => option.dataset.folder)
      if (into) this.tell(['list', id, into.value])
      else if (chosen.length > 0) pick(chosen.map(option => option.value))
    }
    files.ondblclick = open
    dialog.onkeydown = event => {
      if (event.key !== 'Enter' || event.target !== files) return
      event.preventDefault()
      open()
    }
    const cancel = make('button', t.common.cancel)
    cancel.onclick = () => pick([])
    const accept = make('button', words().open)
    accept.onclick = open
    const footer = make('footer')
    footer.append(cancel, accept)
    dialog.append(make('h2', words().files), folder, files, footer)
    fill(dialog, listing)
    dialog.showModal()
  }

  private notify(notice: NotificationOverlay): void {
    this.banners ??= this.makeBanners()
    const banner = make('button', '', 'frame-banner')
    banner.dataset.frameNotification = notice.sound ?? ''
    banner.append(make('strong', notice.title))
    if (notice.subtitle) banner.append(make('span', notice.subtitle))
    banner.append(make('span', notice.body))
    banner.onclick = () => this.tell(['notification', notice.id, 'click'])
    const close = () => this.tell(['notification', notice.id, 'close'])
    let timer = setTimeout(close, BANNER_MS)
    // It doesn't go away under the pointer that is about to press it.
    banner.onpointerenter = () => clearTimeout(timer)
    banner.onpointerleave = () => {
      timer = setTimeout(close, BANNER_MS)
    }
    this.drawn.set(notice.id, banner)
    this.banners.append(banner)
    this.banners.showPopover()
    if (this.banners.childElementCount > BANNERS_MAX) this.banners.firstElementChild?.remove()
  }

  private makeBanners(): HTMLElement {
    const banners = make('section', '', 'frame-banners')
    banners.popover = 'manual'
    document.body.append(banners)
    return banners
  }

  private dialog(id: number, kind: string, cancel: () => void): HTMLDialogElement {
    const dialog = make('dialog', '', 'frame-dialog')
    dialog.dataset.frameDialog = kind
    dialog.addEventListener('cancel', event => {
      event.preventDefault()
      cancel()
    })
    // The page's own keys don't act while a desktop dialog is open.
    dialog.addEventListener('keydown', event => event.stopPropagation())
    document.body.append(dialog)
    this.drawn.set(id, dialog)
    return dialog
  }
}

function fill(dialog: HTMLElement, { folder, parent, entries }: Listing): void {
  const input = dialog.querySelector('input')
  const select = dialog.querySelector('select')
  if (!input || !select) return
  input.value = folder
  const options = entries.map(entry => {
    const option = make('option', entry.isFolder ? `${entry.name}/` : entry.name)
    option.value = entry.path
    if (entry.isFolder) option.dataset.folder = 'yes'
    return option
  })
  if (parent !== folder) {
    const up = make('option', '../')
    up.value = parent
    up.dataset.folder = 'yes'
    options.unshift(up)
  }
  select.replaceChildren(...options)
}
