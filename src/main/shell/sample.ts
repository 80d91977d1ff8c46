import { pathToFileURL } from 'node:url'
import type { IpcHandlers } from '../../shared/api-spec'

/**
 * A development run may name a module that makes its first sessions, through the calls that the
 * window makes too, before the window shows them.
 */
export async function fillSample(calls: IpcHandlers, packaged: boolean): Promise<void> {
  const module = process.env.VANTREL_SAMPLE
  if (packaged || !module) return
  // The sessions' own processes have no use for it.
  delete process.env.VANTREL_SAMPLE
  try {
    const { fill } = await import(/* @vite-ignore */ pathToFileURL(module).href)
    await fill(calls)
  } catch (error) {
    console.error('Could not make the sample’s sessions', error)
  }
}
