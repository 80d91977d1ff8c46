import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'

const DESK = fileURLToPath(new URL('../tools/stand-ins/desk/desk.mjs', import.meta.url))

/** One process answers for the stand-ins throughout the run. It needs Linux. */
export default async function setup(): Promise<(() => void) | undefined> {
  if (process.platform !== 'linux') return
  const desk = spawn(process.execPath, [DESK], { stdio: ['pipe', 'pipe', 'inherit'] })
  const [port] = await once(desk.stdout, 'data')
  process.env.STANDIN_DESK = String(port).trim()
  return () => desk.stdin.end()
}
