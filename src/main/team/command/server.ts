import { chmod, mkdir, rm } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { dirname } from 'node:path'
import { t } from '../../../shared/i18n'
import type { CommandReply } from '../../../shared/team/command-reply'

/** One call of the `vantrel` command. */
export interface CommandRequest {
  verb: string
  /** The session it is about, or a sub-verb. */
  to: string
  /** The other words, as they were typed. */
  q: string
  /** Standard input; empty for most verbs. */
  body: string
  token: string
  /** Aborts when the caller has ended or waits no longer. */
  gone?: AbortSignal
}

const MAX_BODY_BYTES = 1_048_576

/** Settles once sessions can call. `handle` must not reject. Answers how to close it. */
export async function startTeamServer(
  socketPath: string,
  handle: (request: CommandRequest) => Promise<CommandReply>,
): Promise<() => void> {
  const folder = dirname(socketPath)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  if (folder !== '/tmp') await chmod(folder, 0o700)
  // Left by an application that was killed.
  await rm(socketPath, { force: true })
  const server = createServer((request, response) => {
    answer(request, response, handle).catch(error => {
      console.warn('A call of the vantrel command broke off', error)
      response.destroy()
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(socketPath, resolve)
  })
  await chmod(socketPath, 0o600)
  return () => {
    server.close()
    server.closeAllConnections()
  }
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  handle: (request: CommandRequest) => Promise<CommandReply>,
): Promise<void> {
  const form = await readForm(request)
  const [path = '', query] = (request.url ?? '').slice(1).split('?', 2)
  const left = new AbortController()
  response.once('close', () => left.abort())
  const { ok, text } = form
    ? await handle({
        verb: decodeURIComponent(path),
        to: new URLSearchParams(query).get('to') ?? '',
        q: form.get('q') ?? '',
        body: form.get('body') ?? '',
        token: String(request.headers['x-vantrel-token'] ?? ''),
        gone: left.signal,
      })
    : { ok: false, text: t.prompt.team.refused.tooLong }
  response.writeHead(ok ? 200 : 400, { 'content-type': 'text/plain; charset=utf-8' })
  response.end(`${text}\n`)
}

/** Null for one that is too long. It is read to its end: the caller listens only then. */
async function readForm(request: IncomingMessage): Promise<URLSearchParams | null> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += chunk.length
    if (size <= MAX_BODY_BYTES) chunks.push(chunk)
  }
  return size > MAX_BODY_BYTES ? null : new URLSearchParams(Buffer.concat(chunks).toString())
}
