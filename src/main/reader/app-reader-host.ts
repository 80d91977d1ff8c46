import { setTimeout as pause } from 'node:timers/promises'
import { type AxNode, findNode } from '../../shared/reader/ax-tree'
import type { SelectTarget } from '../../shared/reader/reader-spec'
import { nodeRun } from '../browser/browser-book'
import type { Frame } from '../frame/port'
import { type AxModule, loadAxModule } from './ax-module'

/** Of one tree. A screen of Slack has about a thousand elements. */
const MAX_NODES = 20_000
/** For an application that is made of a web page to tell what is on it. */
const PAGE_MS = 5000
const PAGE_POLL_MS = 250
/** After so long the module's way to activate has done nothing, whatever it answered. */
const ACTIVATE_MS = 200
/** Between two tries to activate by `open`. */
const OPEN_MS = 1000
const ACCESSIBILITY_PANE =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_Accessibility'

/** The one way to other applications' screens. */
export interface ReaderHost {
  /** The module that reads screens is there. Without it, no application seems to be either. */
  available(): boolean
  /** The system lets this application read. Asks nobody. */
  trusted(): boolean
  /** The bundle id of the application in front. */
  frontmost(): string | null
  appState(bundleId: string): { installed: boolean; running: boolean }
  /** Null: the application doesn't run. */
  readTree(bundleId: string): Promise<AxNode | null>
  /** Opens a link in the background. */
  open(url: string): Promise<void>
  /** False: nothing was pressed. */
  select(bundleId: string, target: SelectTarget): Promise<boolean>
  activate(bundleId: string): void
  /** Lets the system ask the person, and shows them where to allow it. */
  askPermission(): Promise<void>
}

type Desktop = Pick<Frame, 'accessibilityTrusted' | 'openAddress'>

interface HostOptions {
  load?(): Promise<AxModule | null>
  run?(command: string, args: string[]): Promise<void>
  wait?(ms: number): Promise<void>
  now?(): number
}

/** Never fails: without the module, only reading is refused. */
export async function createAppReaderHost(
  desktop: Desktop,
  { load = loadAxModule, run = nodeRun, wait = pause, now = Date.now }: HostOptions = {},
): Promise<ReaderHost> {
  const module = await load()
  const never = Number.NEGATIVE_INFINITY
  /** The calls to activate, which follow each other until one has worked. */
  const calls = { first: never, last: never }
  let openedAt = never
  return {
    available: () => module !== null,
    trusted: () => desktop.accessibilityTrusted({ ask: false }),
    frontmost: () => module?.frontmost() ?? null,
    appState: id => module?.appState(id) ?? { installed: false, running: false },
    async readTree(id) {
      const since = now()
      for (;;) {
        const tree = (await module?.readTree(id, MAX_NODES)) ?? null
        if (!tree || tree.cut || showsItsPages(tree)) return tree
        // Nobody would know where the person was, nor bring them back there.
        if (now() - since >= PAGE_MS) throw new Error('the app does not tell what its window shows')
        await wait(PAGE_POLL_MS)
      }
    },
    open: url => run('open', ['-g', url]),
    async select(id, target) {
      if (!module) return false
      return target.kind === 'tab'
        ? module.selectTab(id, target.container, target.label)
        : module.selectRow(id, target.list, target.id)
    },
    activate(id) {
      if (!module) return
      const at = now()
      if (at - calls.last > ACTIVATE_MS) calls.first = at
      calls.last = at
      const works = module.activate(id) && at - calls.first < ACTIVATE_MS
      if (works || at - openedAt < OPEN_MS) return
      openedAt = at
      run('open', ['-b', id]).catch(error => console.error(`Could not activate ${id}`, error))
    },
    async askPermission() {
      desktop.accessibilityTrusted({ ask: true })
      await desktop.openAddress(ACCESSIBILITY_PANE)
    },
  }
}

/** Such an application fills its tree only once somebody has asked for it. */
function showsItsPages(tree: AxNode): boolean {
  const hasWindow = findNode(tree, ({ r }) => r === 'AXWindow') !== null
  return (
    !hasWindow || findNode(tree, ({ r, k }) => r === 'AXWebArea' && Boolean(k?.length)) !== null
  )
}
