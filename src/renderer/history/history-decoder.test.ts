import { expect, test } from 'vitest'
import {
  type DecodeCancel,
  type DecodeReply,
  type DecodeRequest,
  decodeQueue,
} from './history-decode-queue'
import { HistoryDecoder } from './history-decoder'

const bytes = (text: string) => new TextEncoder().encode(text)
const HISTORY = '[{"kind":"thinking_tokens"}]'

/** The real queue behind a worker whose steps the test takes one by one. */
class StepWorker {
  onmessage: ((event: MessageEvent<DecodeReply>) => void) | null = null
  onerror: ((event: ErrorEvent) => void) | null = null
  terminated = false
  private steps: (() => void)[] = []
  private receive = decodeQueue(
    reply => this.onmessage?.({ data: reply } as MessageEvent<DecodeReply>),
    step => this.steps.push(step),
  )

  postMessage(message: DecodeRequest | DecodeCancel, transfer: Transferable[] = []) {
    this.receive(structuredClone(message, { transfer }))
  }

  terminate() {
    this.terminated = true
  }

  step(): boolean {
    const next = this.steps.shift()
    next?.()
    return next !== undefined
  }

  finish() {
    while (this.step());
  }
}

function start() {
  const worker = new StepWorker()
  return { worker, decoder: new HistoryDecoder(() => worker) }
}

test('one worker decodes everything in turn, and takes the bytes over', async () => {
  const { worker, decoder } = start()
  const given = bytes(HISTORY)
  const first = decoder.decode(given)
  const damaged = decoder.decode(bytes('{}'))
  const last = decoder.decode(bytes('[]'))
  damaged.catch(() => {})
  expect(given.byteLength).toBe(0)
  worker.finish()
  expect(await first).toEqual([{ seq: 0, event: { kind: 'thinking_tokens' } }])
  await expect(damaged).rejects.toThrow('could not decode')
  expect(await last).toEqual([])
})

test.each([
  ['while it waits', 0],
  ['while it is decoded', 1],
])('a request cancelled %s is never answered', async (_, steps) => {
  const { worker, decoder } = start()
  const replies: number[] = []
  const cancel = new AbortController()
  const dropped = decoder.decode(bytes(HISTORY), cancel.signal)
  const kept = decoder.decode(bytes('[]'))
  const receive = worker.onmessage
  worker.onmessage = event => {
    replies.push(event.data.no)
    receive?.(event)
  }
  for (let i = 0; i < steps; i++) worker.step()
  cancel.abort()
  await expect(dropped).rejects.toThrow('canceled')
  worker.finish()
  expect(await kept).toEqual([])
  expect(replies).toEqual([2])
})

test('without a worker, or after it failed, the window decodes by itself', async () => {
  const { worker, decoder } = start()
  const lost = decoder.decode(bytes(HISTORY))
  worker.onerror?.({} as ErrorEvent)
  await expect(lost).rejects.toThrow('decode worker failed')
  expect(worker.terminated).toBe(true)

  const unable = new HistoryDecoder(() => {
    throw new Error('no workers here')
  })
  for (const each of [decoder, unable, new HistoryDecoder(null)]) {
    expect(await each.decode(bytes(HISTORY))).toHaveLength(1)
    await expect(each.decode(bytes('{}'))).rejects.toThrow('not an array')
  }
})
