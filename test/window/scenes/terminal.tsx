import { FitAddon } from '@xterm/addon-fit'
import { Terminal } from '@xterm/xterm'
import { t } from '../../../src/shared/i18n'
import type { TerminalView } from '../../../src/shared/session/terminal'
import type { Scenes } from '../scene'
import { session } from './session'

const ESC = '\u001b['
const COLOURS = ['black', 'red', 'green', 'yellow', 'blue', 'magenta', 'cyan', 'white']
const paint = (code: string, text: string) => `${ESC}${code}m${text}${ESC}0m`
const prompt = (command: string) => `${paint('32', 'shop')} ${paint('34', 'main')} % ${command}`

/** Every colour as a text, and as the ground of a black and of a white one. */
const palette = COLOURS.map((name, n) =>
  [
    paint(`3${n}`, name.padEnd(9)),
    paint(`9${n}`, `bright ${name}`.padEnd(16)),
    paint(`1;3${n}`, 'bold '),
    paint(`2;3${n}`, 'dim '),
    paint(`30;4${n}`, ' black on it '),
    paint(`97;4${n}`, ' white on it '),
    paint(`30;10${n}`, ' black on it '),
  ].join(''),
)

const WORK = [
  prompt('git status --short'),
  `${paint('32', 'M ')} src/cart/total.ts`,
  `${paint('31', '??')} docs/請求書の見本（最終版）.pdf`,
  prompt('npm test -- cart'),
  `${paint('1;7;32', ' PASS ')} cart ${paint('2', '(48 tests)')} ${paint('90', '1.2 s')}`,
  prompt('palette'),
  ...palette,
  prompt(''),
].join('\r\n')

/** As much as the main process keeps: the output of a long build. */
const LOG = Array.from({ length: 4000 }, (_, n) => {
  const file = `src/cart/part-${n}/total.test.ts`
  return `${paint('32', '✓')} ${file} ${paint('2', `(${n % 50} tests)`)} ${paint('33', `${n} ms`)}`
})
const FULL = `${LOG.join('\r\n').slice(-262_100)}\r\n${prompt('the last line')}`

declare global {
  interface Window {
    /** Of the scene "full": the same text in a terminal and nothing else. */
    openBare(): void
    closeBare(): void
  }
}

function openBare(): void {
  const place = document.createElement('div')
  place.id = 'bare'
  Object.assign(place.style, { position: 'fixed', inset: '60px 20px 180px 60px' })
  document.body.append(place)
  const fit = new FitAddon()
  const terminal = new Terminal({ scrollback: 3000, fontSize: 12 })
  terminal.loadAddon(fit)
  terminal.open(place)
  fit.fit()
  terminal.write(FULL)
  window.closeBare = () => {
    terminal.dispose()
    place.remove()
  }
}

/** The main process sends what it has kept before it answers. */
function shell(kept: string, view: () => TerminalView) {
  return session(
    {},
    {
      openTerminal: (id, { force }) => {
        window.fake.push('onTerminalData', id, force ? '' : kept, true)
        return force ? { state: 'running', notice: null } : view()
      },
    },
    undefined,
    'terminal',
  )
}

const full = shell(FULL, () => ({ state: 'running', notice: null }))

export const scenes: Scenes = {
  full: {
    ...full,
    draw(fake) {
      window.openBare = openBare
      return full.draw(fake)
    },
  },
  running: shell(WORK, () => ({ state: 'running', notice: null })),
  exited: shell(`${prompt('exit')}\r\n`, () => ({
    state: 'exited',
    notice: t.session.terminal.exited(0),
  })),
  absent: session(
    {},
    { openTerminal: () => ({ state: 'idle', notice: t.session.terminal.noWorktree }) },
    undefined,
    'terminal',
  ),
}
