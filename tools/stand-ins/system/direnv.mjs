import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/**
 * Reads an `.envrc` only while it holds the very bytes that were allowed at this very place.
 * @param {string[]} args
 */
export function direnv([verb]) {
  const rc = nearest(process.cwd())
  if (rc === null) return ''
  const allowed = existsSync(rc.permission)
  if (verb === 'allow') {
    mkdirSync(dirname(rc.permission), { recursive: true })
    writeFileSync(rc.permission, `${rc.path}\n`)
    return ''
  }
  if (verb === 'status') {
    return `Found RC path ${rc.path}\nFound RC allowed ${allowed}\nFound RC allowPath ${rc.permission}\n`
  }
  if (verb !== 'export') return ''
  if (!allowed) throw new Error(`direnv: error ${rc.path} is blocked. Run \`direnv allow\``)
  const news = Object.entries(variablesOf(rc)).filter(
    ([name, value]) => process.env[name] !== value,
  )
  return JSON.stringify({ DIRENV_DIR: `-${dirname(rc.path)}`, ...Object.fromEntries(news) })
}

/** The file that counts for a folder lies in it or above it. */
function nearest(folder) {
  const path = join(folder, '.envrc')
  if (!existsSync(path)) return folder === '/' ? null : nearest(dirname(folder))
  const text = readFileSync(path, 'utf8')
  const name = createHash('sha256').update(`${path}\n${text}`).digest('hex')
  const data = process.env.XDG_DATA_HOME || join(process.env.HOME ?? '', '.local/share')
  return { path, text, permission: join(data, 'direnv/allow', name) }
}

/**
 * What the lines `export NAME=value`, `dotenv` and `layout python3` give. As with the real one, a
 * missing `.env` is only complained of. Of commands it knows `basename`, and `cat` of a file beside it.
 */
function variablesOf({ path, text }) {
  const folder = dirname(path)
  const python = join(folder, '.direnv/python')
  const env = join(folder, '.env')
  const layout = `export VIRTUAL_ENV=${python}\nexport PATH=${python}/bin:$PATH`
  const lines = text
    .replaceAll('$(basename $PWD)', basename(folder))
    .replace(/\$\(cat ([\w.-]+)\)/g, (_, name) => readFileSync(join(folder, name), 'utf8').trim())
    .replace(/^layout python3$/m, layout)
    .replace(/^dotenv$/m, () => (existsSync(env) ? readFileSync(env, 'utf8') : ''))
  /** @type {Record<string, string>} */
  const variables = {}
  for (const [, name = '', , value = ''] of lines.matchAll(
    /^\s*(?:export )?(\w+)=(["']?)(.*?)\2\s*$/gm,
  )) {
    variables[name] = value.replace(/\$(\w+)/g, (_, other) =>
      other === 'PWD' ? folder : (variables[other] ?? process.env[other] ?? ''),
    )
  }
  return variables
}
