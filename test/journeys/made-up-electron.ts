// As much of Electron's download as gets renamed when an application is packed.

import { writeFileSync } from 'node:fs'
import { crc32 } from 'node:zlib'

const plist = (name: string) =>
  `<?xml version="1.0" encoding="UTF-8"?><plist version="1.0"><dict><key>CFBundleExecutable</key><string>${name}</string><key>CFBundleIconFile</key><string>electron.icns</string></dict></plist>`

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
