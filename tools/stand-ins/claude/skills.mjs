import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { configFolder } from './account.mjs'

const BUILT_IN = [
  { name: 'clear', description: 'Begin the conversation anew', argumentHint: '' },
  { name: 'compact', description: 'Shorten the conversation', argumentHint: '' },
  { name: 'context', description: 'Show what fills the context', argumentHint: '' },
  { name: 'usage', description: 'Show the usage limits', argumentHint: '' },
  { name: 'model', description: 'Choose the model', argumentHint: '[opus|sonnet|haiku]' },
  {
    name: 'effort',
    description: 'Choose how long to think',
    argumentHint: '<low|medium|high|xhigh|max|ultracode|auto>',
  },
]

/** The skills of the working folder and of the account, read from their folders. */
export function skills(flags) {
  if (flags['safe-mode']) return []
  return [
    ...skillsIn(join(process.cwd(), '.claude', 'skills'), 'project'),
    ...skillsIn(join(configFolder(), 'skills'), 'user'),
  ]
}

export const commands = flags => [...BUILT_IN, ...skills(flags)]

function skillsIn(folder, scope) {
  let names
  try {
    names = readdirSync(folder).sort()
  } catch {
    return []
  }
  return names.flatMap(name => {
    try {
      const text = readFileSync(join(folder, name, 'SKILL.md'), 'utf8')
      const field = key => new RegExp(`^${key}:\\s*(.*)$`, 'm').exec(text)?.[1]?.trim() ?? ''
      return [
        {
          name,
          description: `${field('description')} (${scope})`,
          argumentHint: field('argument-hint'),
        },
      ]
    } catch {
      return []
    }
  })
}
