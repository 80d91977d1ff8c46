import { protocol } from 'electron'
import { readPageFile } from '../page-files'

const SCHEME = 'vantrel'

/**
 * The page has an address of its own. As a `file:` it could read every file of its user, and
 * scripts, workers and fonts would depend on exceptions that browsers make for files.
 */
export function registerPageScheme(): void {
  const privileges = { standard: true, secure: true, supportFetchAPI: true }
  protocol.registerSchemesAsPrivileged([{ scheme: SCHEME, privileges }])
}

/** Answers the page's address. */
export function servePage(dir: string): string {
  protocol.handle(SCHEME, async ({ url }) => {
    const file = await readPageFile(dir, new URL(url).pathname)
    if (!file) return new Response(null, { status: 404 })
    return new Response(file.body, { headers: { 'Content-Type': file.type } })
  })
  return `${SCHEME}://window/`
}
