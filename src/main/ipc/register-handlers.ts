import { apiEntries, type IpcHandlers } from '../../shared/api-spec'
import type { CallHost } from '../frame/port'

/** Called once, before the page is loaded: the page never meets a call that nobody answers. */
export function registerHandlers(host: CallHost, handlers: IpcHandlers): void {
  const byName = handlers as unknown as Record<string, (...args: unknown[]) => unknown>
  for (const [name, kind] of apiEntries()) {
    if (kind === 'invoke') host.handle(name, (...args) => byName[name]!(...args))
    if (kind === 'send') host.on(name, (...args) => byName[name]!(...args))
  }
}
