// `node --import <this file> out/main/index.js` gives the application the pretended Slack, also where
// the real module is installed: no test moves a developer's own Slack.

import { register } from 'node:module'

// Only this process, not the programs that it starts.
delete process.env.NODE_OPTIONS
const place = JSON.stringify(new URL('./module.mjs', import.meta.url).href)
register(
  `data:text/javascript,${encodeURIComponent(
    `export const resolve = (name, context, next) =>
      name === 'vantrel-ax-tree' ? { url: ${place}, shortCircuit: true } : next(name, context)`,
  )}`,
)
