// `node --import <this file> out/main/index.js` runs the application as Electron would.

import { register } from 'node:module'

// Only this process, not the programs that it starts.
delete process.env.NODE_OPTIONS
Object.defineProperty(process.versions, 'electron', { value: 'stand-in' })
const place = JSON.stringify(new URL('./electron.mjs', import.meta.url).href)
register(
  `data:text/javascript,${encodeURIComponent(
    `export const resolve = (name, context, next) =>
      name === 'electron' ? { url: ${place}, shortCircuit: true } : next(name, context)`,
  )}`,
)
