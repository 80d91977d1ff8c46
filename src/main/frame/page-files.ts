import { readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

interface PageFile {
  /** Browsers run no script that comes as something else. */
  type: string
  body: Buffer<ArrayBuffer>
}

/** What the page's folder has for the path of an address; null for anything outside it. */
export async function readPageFile(dir: string, pathname: string): Promise<PageFile | null> {
  try {
    const file = join(dir, decodeURIComponent(pathname === '/' ? '/index.html' : pathname))
    if (!file.startsWith(dir + sep)) return null
    return { type: TYPES[extname(file)] ?? 'application/octet-stream', body: await readFile(file) }
  } catch {
    return null
  }
}
