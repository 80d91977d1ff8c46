// `node --require <this file> out/main/index.js` gives the application the pretended Slack, also where
// the real module is installed: nobody's own Slack is moved. Electron takes the file the same way.

const { register, registerHooks } = require('node:module')
const { pathToFileURL } = require('node:url')

// Only this process, not the programs that it starts.
delete process.env.NODE_OPTIONS

const url = pathToFileURL(`${__dirname}/module.mjs`).href
const resolve = (name, context, next) =>
  name === 'vantrel-ax-tree' ? { url, shortCircuit: true } : next(name, context)
// Older versions of Node.js run hooks only from a module of their own.
if (registerHooks) registerHooks({ resolve })
else {
  const hooks = `const url = ${JSON.stringify(url)}; export const resolve = ${resolve}`
  register(`data:text/javascript,${encodeURIComponent(hooks)}`)
}

// Should a hook be passed over, no Slack is better than the person's own.
const { dlopen } = process
process.dlopen = (target, file, ...flags) => {
  if (file.endsWith('ax-tree.node')) throw new Error('The pretended Slack is missing')
  return dlopen.call(process, target, file, ...flags)
}
