import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

/** The built page without what the application draws, which would only be in the way. */
export function emptyPage(): { dir: string; remove(): void } {
  const dir = mkdtempSync(join(tmpdir(), 'vantrel-page-'))
  cpSync(resolve('out/renderer'), dir, { recursive: true })
  writeFileSync(join(dir, 'index.html'), '<!doctype html><html><head></head><body></body></html>')
  return { dir, remove: () => rmSync(dir, { recursive: true }) }
}
