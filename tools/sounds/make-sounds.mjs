// Makes the application's alert sounds: `node tools/sounds/make-sounds.mjs` writes them to
// `assets/sounds`. macOS plays AIFF files.

import { mkdirSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const RATE = 22_050
const LOUDEST = 0.5

/** Each note: its pitch in hertz, when it begins and how long it rings, in seconds. */
const SOUNDS = {
  // Two steps up, like a question.
  attention: [
    { pitch: 659.3, at: 0, ring: 0.16 },
    { pitch: 987.8, at: 0.11, ring: 0.3 },
  ],
  // A chord that comes to rest.
  done: [
    { pitch: 784, at: 0, ring: 0.28 },
    { pitch: 659.3, at: 0.07, ring: 0.32 },
    { pitch: 523.3, at: 0.14, ring: 0.42 },
  ],
  // One soft step down.
  stopped: [
    { pitch: 440, at: 0, ring: 0.18 },
    { pitch: 329.6, at: 0.15, ring: 0.3 },
  ],
}

/** A struck bar of wood: few overtones, and the high ones die first. */
const OVERTONES = [
  { times: 1, strength: 1, life: 1 },
  { times: 2, strength: 0.22, life: 0.6 },
  { times: 4, strength: 0.12, life: 0.3 },
]
const ATTACK = 0.004

const folder = fileURLToPath(new URL('../../assets/sounds/', import.meta.url))
mkdirSync(folder, { recursive: true })
for (const [name, notes] of Object.entries(SOUNDS)) {
  writeFileSync(`${folder}vantrel-${name}.aiff`, aiff(samplesOf(notes)))
}

function samplesOf(notes) {
  const seconds = Math.max(...notes.map(({ at, ring }) => at + ring * 2))
  const wave = Array.from({ length: Math.ceil(seconds * RATE) }, (_, i) => {
    const time = i / RATE
    // The end is silent, or it would click.
    const fade = Math.min(1, (seconds - time) / 0.05)
    return fade * notes.reduce((sum, note) => sum + strike(note, time - note.at), 0)
  })
  const peak = Math.max(...wave.map(Math.abs))
  return wave.map(value => Math.round((value / peak) * LOUDEST * 32_767))
}

function strike({ pitch, ring }, time) {
  if (time < 0) return 0
  const swell = Math.min(1, time / ATTACK)
  return OVERTONES.reduce((sum, { times, strength, life }) => {
    const decay = Math.exp((-4 * time) / (ring * life))
    return sum + swell * strength * decay * Math.sin(2 * Math.PI * pitch * times * time)
  }, 0)
}

/** One channel of 16 bits. */
function aiff(samples) {
  const common = Buffer.alloc(18)
  common.writeInt16BE(1, 0)
  common.writeUInt32BE(samples.length, 2)
  common.writeInt16BE(16, 6)
  // The rate as an 80-bit float: the exponent, then the number with its highest bit set.
  const exponent = Math.floor(Math.log2(RATE))
  common.writeUInt16BE(16_383 + exponent, 8)
  common.writeBigUInt64BE(BigInt(RATE) << BigInt(63 - exponent), 10)
  // Eight bytes for an offset and a block size, which nobody uses.
  const sound = Buffer.alloc(8 + samples.length * 2)
  samples.forEach((value, i) => {
    sound.writeInt16BE(value, 8 + i * 2)
  })
  return chunk(
    'FORM',
    Buffer.concat([Buffer.from('AIFF'), chunk('COMM', common), chunk('SSND', sound)]),
  )
}

function chunk(id, data) {
  const head = Buffer.from(`${id}0000`)
  head.writeUInt32BE(data.length, 4)
  return Buffer.concat([head, data])
}
