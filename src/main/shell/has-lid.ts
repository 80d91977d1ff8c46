import { execFileSync } from 'node:child_process'

const TIMEOUT_MS = 3000

/** Of a Mac. A MacBook says how its lid stands; a Mac mini or an iMac has no such word. */
export function hasLid(ask: () => string = askMac): boolean {
  try {
    return ask().trim() !== ''
  } catch {
    return true
  }
}

function askMac(): string {
  const args = ['-r', '-k', 'AppleClamshellState', '-d', '1']
  return execFileSync('/usr/sbin/ioreg', args, { encoding: 'utf8', timeout: TIMEOUT_MS })
}
