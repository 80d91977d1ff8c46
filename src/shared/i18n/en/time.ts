import type { Dictionary } from '../ja'

export const time: Dictionary['time'] = {
  sec: s => `${s}s`,
  minSec: (m, s) => `${m}m ${s}s`,
  hourMin: (h, m) => `${h}h ${m}m`,
  ifAwake: ', if this Mac is awake then',
  resumesAt: (h, m) => `resumes at ${h}:${m}`,
  minutes: n => `${n}m`,
  hours: n => `${n}h`,
  days: n => `${n}d`,
}
