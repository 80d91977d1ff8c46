import { cpSync, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const LIST = '.former'

/**
 * An application that runs reads some of its files only when they are needed, such as the terminal's. So a
 * build that takes the place of another keeps what that one had, but not what that one had kept.
 * @param {string} former @param {string} next
 */
export function keepFormer(former, next) {
  if (!existsSync(former)) return
  const list = join(former, LIST)
  const older = existsSync(list) ? readFileSync(list, 'utf8').split('\n') : []
  const kept = readdirSync(former, { encoding: 'utf8', recursive: true }).filter(
    name =>
      statSync(join(former, name)).isFile() &&
      !existsSync(join(next, name)) &&
      ![LIST, ...older].includes(name),
  )
  for (const name of kept) cpSync(join(former, name), join(next, name))
  writeFileSync(join(next, LIST), kept.join('\n'))
}
