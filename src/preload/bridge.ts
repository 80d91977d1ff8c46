import { apiEntries, type PickedFile, type QuorlApi } from '../shared/api-spec'

/** How this frame's page reaches the main process. */
interface Transport {
  invoke(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  /** Gives back what ends this one subscription. */
  on(channel: string, listener: (...args: unknown[]) => void): () => void
  /** The empty text for a file that lies nowhere on disk. */
  pathForFile(file: PickedFile): string
}

/** One function a channel, and nothing else: the page never gets at the transport. */
export function buildBridge(transport: Transport): QuorlApi {
  const api: Record<string, unknown> = {}
  for (const [name, kind] of apiEntries()) {
    if (kind === 'invoke') api[name] = (...args: unknown[]) => transport.invoke(name, args)
    else if (kind === 'send') api[name] = (...args: unknown[]) => transport.send(name, args)
    else if (kind === 'on') {
      api[name] = (listener: (...args: unknown[]) => void) => transport.on(name, listener)
    }
  }
  api.pathForFile = (file: PickedFile) => transport.pathForFile(file)
  return api as QuorlApi
}
