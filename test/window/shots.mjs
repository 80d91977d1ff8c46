// Pictures of the window's scenes: node test/window/shots.mjs FOLDER [WORD...]

import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'

const [folder, ...words] = process.argv.slice(2)
if (!folder) {
  console.error('Usage: node test/window/shots.mjs FOLDER [WORD...]')
  process.exit(1)
}
const { module } = await runnerImport(fileURLToPath(new URL('run/shots.ts', import.meta.url)))
for (const file of await module.takeShots(folder, words)) console.log(file)
process.exit(0)
