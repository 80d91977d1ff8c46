// Electron itself runs on no machine that tests this; a stand-in keeps to its order of events.

import { writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect } from 'vitest'
import { journey, type Kit } from './kit'

const START = resolve(import.meta.dirname, '../../tools/stand-ins/electron/start.mjs')

/** What a person notices who does these things at a Mac, until the application has ended. */
async function noticed(kit: Kit, deeds: string, env: Record<string, string> = {}) {
  const app = kit.run({
    env: { NODE_OPTIONS: `--import=${START}`, STANDIN_ELECTRON: deeds, ...env },
  })
  expect(await app.ended).toBe(0)
  return [...app.output().matchAll(/^electron: (.*)$/gm)].map(line => line[1])
}

const PAGE = 'page with text/javascript; charset=utf-8 and 160 calls in quorl'

journey('on a Mac each way out asks, and ends after the last step', async kit => {
  expect(await noticed(kit, 'quit=1,close=1,activate,close')).toEqual([
    ...[PAGE, 'asked, Cancel', 'asked, Cancel', 'shown', 'asked, Quit', 'closed', 'ended'],
  ])
  expect(await noticed(kit, 'quit')).toEqual([PAGE, 'asked, Quit', 'closed', 'ended'])
})

journey('on a Mac an update is installed without a question, and started', async kit => {
  const { folder } = kit.standIns
  writeFileSync(join(folder, 'update-feed.txt'), 'https://updates.example/feed')
  expect(await noticed(kit, 'install', { STANDIN_ELECTRON_RESOURCES: folder })).toEqual([
    ...[PAGE, 'closed', 'starts again as the new version', 'ended'],
  ])
})

journey('on a Mac the page reads why a call failed in the application’s own words', async kit => {
  expect(await noticed(kit, 'ask,quit')).toEqual([
    ...[
      PAGE,
      'answered false',
      'refused, Session not found: nobody',
      'asked, Quit',
      'closed',
      'ended',
    ],
  ])
})

journey(
  'on a Mac pages inside the page, which an AI may have written, can call nothing',
  async kit => {
    expect(await noticed(kit, 'intrude,quit')).toEqual([
      ...[
        PAGE,
        'a page inside the page got through 0 times with 143 calls',
        'asked, Quit',
        'closed',
        'ended',
      ],
    ])
  },
)
