import { readFileSync } from 'node:fs'
import type { SessionEvent } from '../src/shared/session/events'
import { emptySnapshot, reduceSession } from '../src/shared/session/reduce-session'
import { parseEventLine } from '../src/shared/session/stream-reader'
import { Transcript, toChatItems } from '../src/shared/session/transcript'
import type { BenchRow } from './row'

const COUNT = 100_000

// The recorded conversation over and over, with ids of its own each time.
const recorded = readFileSync('src/shared/session/conversation.jsonl', 'utf8').trimEnd().split('\n')
const repeated = (lines: string[]) =>
  Array.from({ length: COUNT }, (_, index) => {
    const round = Math.floor(index / lines.length)
    return (lines[index % lines.length] ?? '').replace(/"([abqst]\d)"/g, `"$1-${round}"`)
  })

const isOurs = (line: string) => line.startsWith('{"kind"')

function conversation() {
  const events: SessionEvent[] = []
  for (const line of repeated(recorded)) {
    const event = isOurs(line) ? JSON.parse(line) : parseEventLine(line)
    if (event) events.push(event)
  }
  return { events, log: events.map(event => JSON.stringify(event)) }
}

const parseAll = async (lines: string[]) => {
  for (const line of lines) JSON.parse(line)
}

export const rows: BenchRow[] = [
  {
    name: `reading ${COUNT} lines of claude into events, against JSON.parse of them`,
    aim: 1.5,
    async prepare() {
      const lines = repeated(recorded.filter(line => !isOurs(line)))
      return {
        async ours() {
          for (const line of lines) parseEventLine(line)
        },
        bare: () => parseAll(lines),
      }
    },
  },
  {
    name: `folding ${COUNT} events into a snapshot, against JSON.parse of their log`,
    async prepare() {
      const { events, log } = conversation()
      return {
        async ours() {
          events.reduce(reduceSession, emptySnapshot())
        },
        bare: () => parseAll(log),
      }
    },
  },
  {
    name: `folding ${COUNT} events into rows, against JSON.parse of their log`,
    async prepare() {
      const { events, log } = conversation()
      return {
        async ours() {
          toChatItems(events)
        },
        bare: () => parseAll(log),
      }
    },
  },
  {
    name: 'the rows of a growing conversation of 10000 events, against one fold of them all',
    async prepare() {
      const events = conversation().events.slice(0, 10_000)
      return {
        async ours() {
          const transcript = new Transcript()
          for (const event of events) {
            transcript.add([event])
            transcript.items.at(-1)
          }
        },
        async bare() {
          toChatItems(events)
        },
      }
    },
  },
]
