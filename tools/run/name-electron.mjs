import { spawnSync } from 'node:child_process'
import {
  copyFileSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'

/** Not the packed application's: a press on a notification would open that one. */
const IDENTIFIER = 'app.vantrel.source'

/**
 * Makes the fetched Electron an application of its own for macOS, which otherwise shows none of its
 * notifications, plays no sound and puts no number on the Dock. Its signature tells whether that was
 * done: to the keychain each new one is a stranger. `sounds` is the folder with the notifications' own.
 * @param {string} program
 * @param {string} sounds
 */
export function nameElectron(program, sounds) {
  const [app] = /^.*\.app(?=\/Contents\/MacOS\/[^/]+$)/.exec(realpathSync(program)) ?? []
  if (!app || codesign('-dv', app).told.includes(`Identifier=${IDENTIFIER}\n`)) return
  try {
    const plist = join(app, 'Contents/Info.plist')
    writeFileSync(`${plist}.new`, named(readFileSync(plist, 'utf8')))
    renameSync(`${plist}.new`, plist)
    // Here macOS looks for them, and the signature seals what lies here.
    const resources = join(app, 'Contents/Resources')
    for (const file of readdirSync(sounds)) copyFileSync(join(sounds, file), join(resources, file))
    const { ok, told } = codesign('--force', '--deep', '--sign', '-', app)
    if (!ok) throw new Error(told.trim())
  } catch (error) {
    const reason = error instanceof Error ? error.message : error
    console.error(`macOS may show no notifications: Electron could not be signed (${reason})`)
  }
}

/** The program keeps its file name, by which Electron knows that it isn't packaged. */
function named(plist) {
  const values = {
    CFBundleIdentifier: IDENTIFIER,
    CFBundleName: 'Vantrel',
    CFBundleDisplayName: 'Vantrel',
  }
  return Object.entries(values).reduce((text, [key, value]) => {
    const entry = new RegExp(`<key>${key}</key>\\s*<string>[^<]*</string>\\s*`)
    return text
      .replace(entry, '')
      .replace('<dict>', `<dict><key>${key}</key><string>${value}</string>`)
  }, plist)
}

/** It tells on its standard error, also what it was asked for. */
function codesign(...args) {
  const { status, stderr, error } = spawnSync('codesign', args, { encoding: 'utf8' })
  return { ok: status === 0, told: error ? error.message : stderr }
}
