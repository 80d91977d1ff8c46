// Electron itself runs on no machine that tests this; a stand-in keeps to its order of events.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { apiEntries } from '../../src/shared/api-spec'
import { ELECTRON_START } from './electron-start'
import { journey, type Kit } from './kit'

/** What a person notices who does these things at a Mac, until the application has ended. */
async function noticed(kit: Kit, deeds: string, env: Record<string, string> = {}) {
  const app = kit.run({
    env: { NODE_OPTIONS: `--import=${ELECTRON_START}`, STANDIN_ELECTRON: deeds, ...env },
  })
  expect(await app.ended).toBe(0)
  return [...app.output().matchAll(/^electron: (.*)$/gm)].map(line => line[1])
}

const CHANNELS = apiEntries()
const PAGE = `page with text/javascript; charset=utf-8 and ${CHANNELS.length} calls in quorl`
const QUIT = ['shown', 'asked, Quit', 'closed', 'ended']

journey('on a Mac each way out asks, and ends after the last step', async kit => {
  expect(await noticed(kit, 'quit=1,close=1,activate,close')).toEqual([
    PAGE,
    ...['shown', 'asked, Cancel'],
    ...['shown', 'asked, Cancel'],
    'shown',
    ...QUIT,
  ])
  expect(await noticed(kit, 'quit')).toEqual([PAGE, ...QUIT])
})

journey('on a Mac an update is installed without a question, and started', async kit => {
  const { folder } = kit.standIns
  writeFileSync(join(folder, 'update-feed.txt'), 'https://updates.example/feed')
  expect(await noticed(kit, 'install', { STANDIN_ELECTRON_RESOURCES: folder })).toEqual([
    PAGE,
    'closed',
    'starts again as the new version',
    'ended',
  ])
})

journey('on a Mac the page reads why a call failed in the application’s own words', async kit => {
  expect(await noticed(kit, 'ask,quit')).toEqual([
    PAGE,
    'answered false',
    'refused, Session not found: nobody',
    ...QUIT,
  ])
})

journey(
  'on a Mac pages inside the page, which an AI may have written, can call nothing',
  async kit => {
    const calls = CHANNELS.filter(([, kind]) => kind === 'invoke' || kind === 'send').length
    expect(await noticed(kit, 'intrude,quit')).toEqual([
      PAGE,
      `a page inside the page got through 0 times with ${calls} calls`,
      ...QUIT,
    ])
  },
)
