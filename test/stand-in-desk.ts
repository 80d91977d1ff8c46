import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'

const standIn = (file: string) =>
  fileURLToPath(new URL(`../tools/stand-ins/${file}`, import.meta.url))

/** Spares the stand-ins what their starts cost most: a run has thousands. */
export default async function setup(): Promise<(() => void) | undefined> {
  const [end] = await Promise.all([openDesk(), bundleClaude()])
  return end
}

/** One process answers for them throughout the run. It needs Linux. */
async function openDesk() {
  if (process.platform !== 'linux') return
  const desk = spawn(process.execPath, [standIn('desk/desk.mjs')], {
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  const [port] = await once(desk.stdout, 'data')
  process.env.STANDIN_DESK = String(port).trim()
  return () => desk.stdin.end()
}

/** The conversations that tests hold start a quarter faster from one file. */
async function bundleClaude() {
  const outDir = mkdtempSync(join(tmpdir(), 'claude-'))
  const output = { format: 'cjs', entryFileNames: 'claude.cjs' } as const
  await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      ssr: standIn('claude/main.mjs'),
      outDir,
      emptyOutDir: false,
      rolldownOptions: { output },
    },
  })
  process.env.STANDIN_CLAUDE_FILE = join(outDir, 'claude.cjs')
}
