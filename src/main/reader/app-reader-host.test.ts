import { expect, test } from 'vitest'
import type { AxNode } from '../../shared/reader/ax-tree'
import { createAppReaderHost } from './app-reader-host'
import type { AxModule } from './ax-module'

const desktop = { accessibilityTrusted: () => true, openAddress: async () => {} }

function world(trees: (AxNode | null)[], activates = true) {
  let time = 0
  const ran: string[] = []
  const module: AxModule = {
    frontmost: () => null,
    appState: () => ({ installed: true, running: true }),
    readTree: async () => (trees.length > 1 ? trees.shift()! : trees[0]!),
    selectTab: async () => true,
    selectRow: async () => true,
    activate: () => activates,
  }
  const wait = async (ms: number) => {
    time += ms
  }
  const run = async (command: string, args: string[]) => {
    ran.push([command, ...args].join(' '))
  }
  const host = createAppReaderHost(desktop, {
    load: async () => module,
    run,
    wait,
    now: () => time,
  })
  return { host, ran, wait }
}

const windowOf = (...k: AxNode[]): AxNode => ({ k: [{ r: 'AXWindow', k }] })
const empty = windowOf({ r: 'AXWebArea' })
const filled = windowOf({ r: 'AXWebArea', k: [{ r: 'AXGroup' }] })

test('without the module only reading is missing', async () => {
  const host = await createAppReaderHost(desktop, { load: async () => null })
  expect(host.available()).toBe(false)
  expect(host.trusted()).toBe(true)
  expect(host.appState('x')).toEqual({ installed: false, running: false })
  expect(await host.readTree('x')).toBeNull()
  expect(await host.select('x', { kind: 'row', list: '', id: '' })).toBe(false)
  await host.askPermission()
})

test('a window is read again until its page is there, and never taken for an empty one', async () => {
  expect(await (await world([windowOf(), empty, filled]).host).readTree('x')).toBe(filled)
  await expect((await world([empty]).host).readTree('x')).rejects.toThrow('does not tell')
  const closed = { r: 'AXApplication' }
  expect(await (await world([closed]).host).readTree('x')).toBe(closed)
})

test('where the front can’t be given back directly, `open` does it, at most once a second', async () => {
  for (const [says, ms, opened] of [
    [false, 20, 1],
    [false, 1200, 2],
    [true, 180, 0],
    // It says that it did, and the other application is still in front.
    [true, 300, 1],
  ] as const) {
    const { host, ran, wait } = world([null], says)
    const { activate } = await host
    for (let time = 0; time < ms; time += 20) {
      activate('editor')
      await wait(20)
    }
    expect(ran, `${says} ${ms}`).toEqual(Array(opened).fill('open -b editor'))
  }
})
