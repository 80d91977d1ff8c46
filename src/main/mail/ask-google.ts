import { parseJson } from '../../shared/read'

interface GoogleAnswer {
  ok: boolean
  status: number
  text: string
}

const PATIENCE_MS = 30_000

/**
 * One request to Google. Null: no whole answer came, so nobody knows whether it was done. The limit
 * holds for the body too: a hung call would keep a card from being pressed.
 */
export async function askGoogle(
  url: string,
  request: Pick<RequestInit, 'method' | 'headers' | 'body'> = {},
  patience = PATIENCE_MS,
): Promise<GoogleAnswer | null> {
  try {
    const answer = await fetch(url, { ...request, signal: AbortSignal.timeout(patience) })
    return { ok: answer.ok, status: answer.status, text: await answer.text() }
  } catch {
    return null
  }
}

/** Undefined for what is no JSON. */
export function bodyOf({ text }: GoogleAnswer): unknown {
  return parseJson(text)
}
