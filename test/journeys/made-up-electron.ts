// As much of Electron's download as gets renamed when an application is packed or started.

import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { crc32 } from 'node:zlib'

const plist = (name: string) => {
  const values = {
    CFBundleExecutable: name,
    CFBundleIconFile: 'electron.icns',
    CFBundleIdentifier: 'com.github.Electron',
    CFBundleName: name,
  }
  const entries = Object.entries(values).map(
    ([key, value]) => `\t<key>${key}</key>\n\t<string>${value}</string>\n`,
  )
  return `<?xml version="1.0" encoding="UTF-8"?>\n<plist version="1.0">\n<dict>\n${entries.join('')}</dict>\n</plist>\n`
}

const HELPER = 'Electron.app/Contents/Frameworks/Electron Helper.app/Contents'
/** Where Electron's switches stand: a mark, their version and number, and a "1" for each that is on. */
const SWITCHES = 'dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\x01\x09101100111'
const FILES: [string, string][] = [
  ['Electron.app/Contents/Frameworks/Electron Framework.framework/Electron Framework', SWITCHES],
  ['Electron.app/Contents/Info.plist', plist('Electron')],
  ['Electron.app/Contents/MacOS/Electron', 'a program'],
  ['Electron.app/Contents/Resources/electron.icns', 'an icon'],
  [
    'Electron.app/Contents/Resources/default_app.asar',
    'what Electron shows without an application',
  ],
  [`${HELPER}/Info.plist`, plist('Electron Helper')],
  [`${HELPER}/MacOS/Electron Helper`, 'a program'],
]

/** Lies there as npm has fetched it: the program is found in `folder` under the name "electron". */
export function writeElectron(folder: string, program: string): void {
  for (const [name, text] of FILES) {
    const isProgram = name.endsWith('/MacOS/Electron')
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), isProgram ? program : text, { mode: 0o755 })
  }
  symlinkSync('Electron.app/Contents/MacOS/Electron', join(folder, 'electron'))
}

export function writeElectronZip(path: string): void {
  const files = FILES.map(([name, text]) => ({ name: Buffer.from(name), data: Buffer.from(text) }))
  const bodies: Buffer[] = []
  const index: Buffer[] = []
  let at = 0
  for (const { name, data } of files) {
    // Stored as they are: both lengths are the same. All else of the head may be zero.
    const facts = Buffer.alloc(26)
    facts.writeUInt16LE(20)
    facts.writeUInt32LE(crc32(data), 10)
    facts.writeUInt32LE(data.length, 14)
    facts.writeUInt32LE(data.length, 18)
    facts.writeUInt16LE(name.length, 22)
    const place = Buffer.alloc(14)
    place.writeUInt32LE((0o100755 << 16) >>> 0, 6)
    place.writeUInt32LE(at, 10)
    const body = Buffer.concat([Buffer.from('PK\x03\x04'), facts, name, data])
    bodies.push(body)
    // Made on a Unix system, whose rights stand in the place.
    index.push(Buffer.concat([Buffer.from('PK\x01\x02\x14\x03', 'latin1'), facts, place, name]))
    at += body.length
  }
  const end = Buffer.alloc(22)
  end.write('PK\x05\x06')
  end.writeUInt16LE(files.length, 8)
  end.writeUInt16LE(files.length, 10)
  end.writeUInt32LE(Buffer.concat(index).length, 12)
  end.writeUInt32LE(at, 16)
  writeFileSync(path, Buffer.concat([...bodies, ...index, end]))
}
