import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Signs an application under the name in its `Info.plist`, with what then lies in its resources, and
 * tells what a signature says. An unsigned one has that of its program, as the linker left it.
 * @param {string[]} args
 */
export function codesign(args) {
  const contents = join(args.at(-1) ?? '', 'Contents')
  const signature = join(contents, '_CodeSignature')
  const file = join(signature, 'CodeResources')
  if (args.includes('--sign')) {
    const plist = readFileSync(join(contents, 'Info.plist'), 'utf8')
    const identifier = /<key>CFBundleIdentifier<\/key>\s*<string>([^<]*)/.exec(plist)?.[1]
    const sealed = readdirSync(join(contents, 'Resources'))
    mkdirSync(signature, { recursive: true })
    writeFileSync(file, `Identifier=${identifier}\nSealed Resources files=${sealed.length}\n`)
    return ''
  }
  let told = 'Identifier=Electron\nInfo.plist=not bound\n'
  try {
    told = readFileSync(file, 'utf8')
  } catch {
    // Nobody has signed it.
  }
  process.stderr.write(`Executable=${contents}/MacOS\n${told}`)
  return ''
}
