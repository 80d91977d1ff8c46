// The entry of the main process: what happens before there is a window, in this order.

import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { boot } from './boot'
import { debugPort } from './shell/debug-port'
import { openLogFile, teeConsole } from './shell/log-file'
import { opensInBackground, showMainWindow } from './shell/main-window'
import { resolveStateDir } from './shell/state-dir'
import { surviveStrays } from './shell/stray-errors'

// The log comes before anything that can end the start.
const stateDir = resolveStateDir(process.env, homedir())
const log = openLogFile(stateDir)
teeConsole(console, log)

const appDir = resolve(import.meta.dirname, '../..')
const { createFrame } = process.versions.electron
  ? await import('./frame/electron')
  : await import('./frame/local')
const frame = createFrame({ appDir })
const { packaged } = frame
console.log(
  `Vantrel ${frame.appVersion} packaged=${packaged} home=${stateDir} frame=${frame.version}`,
)

const port = debugPort(process.env, packaged)
if (port !== null) {
  frame.openDebugPort(port)
  console.log(`リモートデバッグの口を 127.0.0.1:${port} で頼みました（開発起動のみ）`)
}

const stayBehind = opensInBackground(process.env, packaged)
if (stayBehind) frame.stayBehind()

const held = await holdStateDir()
if (held === 'failed') {
  frame.exit(1)
} else if (held === 'taken') {
  console.warn(`Vantrel は既に ${stateDir} で動いています。この起動は見送ります`)
  frame.quit()
} else {
  surviveStrays()
  frame.onSecondStart(() => showMainWindow(frame))
  frame.onAllWindowsClosed(() => frame.quit())
  frame
    .ready()
    .then(() => boot({ frame, appDir, stateDir, log, stayBehind }))
    .catch(error => console.error('起動の途中で失敗しました', error))
}

/** One instance a state folder: the lock belongs to the frame's folder in it. */
async function holdStateDir(): Promise<'ours' | 'taken' | 'failed'> {
  const dataDir = join(stateDir, 'frame')
  try {
    mkdirSync(dataDir, { recursive: true })
    frame.setDataDir(dataDir)
    return (await frame.lock()) ? 'ours' : 'taken'
  } catch (error) {
    console.error(`状態の置き場 ${stateDir} を作れませんでした`, error)
    return 'failed'
  }
}
