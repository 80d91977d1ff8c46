// The entry of the main process: what happens before there is a window, in this order.

import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { resolveLocale, setLocale, t } from '../shared/i18n'
import { messageOf } from '../shared/result'
import { boot } from './boot'
import { keepKeysAside } from './programs/shell-keys'
import { loadConfig } from './shell/config'
import { debugPort } from './shell/debug-port'
import { openLogFile, teeConsole } from './shell/log-file'
import { opensInBackground, showMainWindow } from './shell/main-window'
import { closeStateDir, resolveStateDir } from './shell/state-dir'
import { surviveStrays } from './shell/stray-errors'

keepKeysAside()
// The log comes before anything that can end the start.
const stateDir = resolveStateDir(process.env, homedir())
const log = openLogFile(stateDir)
// What is meant for the user alone: the log speaks English.
const terminal = new console.Console(process.stdout, process.stderr)
teeConsole(console, log)
closeStateDir(stateDir)

const appDir = resolve(import.meta.dirname, '../..')
const { createFrame } = process.versions.electron
  ? await import('./frame/electron')
  : await import('./frame/local')
const frame = createFrame({ appDir })
const { packaged } = frame
console.log(
  `Vantrel ${frame.appVersion} packaged=${packaged} home=${stateDir} frame=${frame.version}`,
)

// The folder may be out of reach, or another instance's: this only reads.
const { locale } = loadConfig(join(stateDir, 'config.json'))
setLocale(resolveLocale(locale, frame.preferredLanguages()))

const port = debugPort(process.env, packaged)
if (port !== null) {
  frame.openDebugPort(port)
  console.log(`Asked for remote debugging on 127.0.0.1:${port}`)
}

const stayBehind = opensInBackground(process.env, packaged)
if (stayBehind) frame.stayBehind()

const held = await holdStateDir()
if (held === 'failed') {
  frame.exit(1)
} else if (held === 'taken') {
  terminal.warn(t.start.alreadyRuns(stateDir))
  log.write(`WARN Vantrel already runs on ${stateDir}`)
  frame.quit()
} else {
  surviveStrays()
  frame.onSecondStart(() => showMainWindow(frame))
  frame.onAllWindowsClosed(() => frame.quit())
  frame
    .ready()
    .then(() => boot({ frame, appDir, stateDir, log, stayBehind }))
    .catch(error => console.error('The start broke off', error))
}

/** One instance a state folder: the lock belongs to the frame's folder in it. */
async function holdStateDir(): Promise<'ours' | 'taken' | 'failed'> {
  const dataDir = join(stateDir, 'frame')
  try {
    mkdirSync(dataDir, { recursive: true })
    frame.setDataDir(dataDir)
    return (await frame.lock()) ? 'ours' : 'taken'
  } catch (error) {
    const reason = messageOf(error)
    terminal.error(t.start.noFolder(stateDir, reason))
    log.write(`ERROR Could not make ${dataDir}: ${reason}`)
    return 'failed'
  }
}
