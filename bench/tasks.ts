import type { Page } from 'playwright-core'

interface TraceEvent {
  name: string
  ph: string
  pid: number
  tid: number
  /** Time of the thread itself, in microseconds: what else the machine does isn't in it. */
  tdur?: number
  args?: { name?: string }
}

/** A frame at 60 a second: a longer task makes the window miss one. */
export const FRAME_MS = 16

/** How long the page's main thread was busy with each task while `work` ran, longest first. */
export async function taskTimes(page: Page, work: () => Promise<unknown>): Promise<number[]> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['toplevel'] })
  await work()
  const trace = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: TraceEvent[]
  }
  const mainThreads = new Set(
    trace.traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args?.name === 'CrRendererMain')
      .map(({ pid, tid }) => `${pid} ${tid}`),
  )
  return trace.traceEvents
    .filter(({ name, pid, tid }) => name.endsWith('RunTask') && mainThreads.has(`${pid} ${tid}`))
    .map(({ tdur = 0 }) => tdur / 1000)
    .sort((a, b) => b - a)
}

/**
 * The time that 99 of 100 tasks stay under. `count` is how many pushes, keys or frames there were:
 * the page's many tiny tasks beside them would flatter the figure.
 */
export function slowest(times: number[], count: number): number {
  return times[Math.ceil(count / 100)] ?? 0
}
