/** The sample's small project: a page that greets the guests of a tea house. */
export const START = {
  'README.md': `# Teahouse

A page that greets the guests of a small tea house and shows the menu.

- \`npm test\` runs the tests
- \`node src/serve.js\` serves the page
`,
  'package.json': `{
  "name": "teahouse",
  "private": true,
  "type": "module",
  "scripts": { "test": "node --test" }
}
`,
  '.gitignore': 'node_modules/\n.env.local\n.vantrel/\n',
  'src/greeting.js': `/** What the page says first. */
export function greeting(hour) {
  return hour < 12 ? 'Good morning' : 'Welcome'
}
`,
  'src/serve.js': `import { createServer } from 'node:http'
import { greeting } from './greeting.js'
import { menu } from './menu.js'

createServer((_, response) => {
  response.setHeader('content-type', 'text/plain; charset=utf-8')
  response.end([greeting(new Date().getHours()), '', ...menu].join('\\n'))
}).listen(8080, '127.0.0.1')
`,
  'src/menu.js': `export const menu = ['Sencha', 'Hojicha', 'Genmaicha']
`,
  'test/greeting.test.js': `import assert from 'node:assert/strict'
import { test } from 'node:test'
import { greeting } from '../src/greeting.js'

test('the morning has its own greeting', () => {
  assert.equal(greeting(8), 'Good morning')
  assert.equal(greeting(15), 'Welcome')
})
`,
}

export const PRICES = {
  'src/menu.js': `export const menu = ['Sencha 450', 'Hojicha 400', 'Genmaicha 420']
`,
}

export const SKILL = {
  '.claude/skills/taste/SKILL.md': `---
name: taste
description: Read a text aloud and make it shorter
argument-hint: [file]
---

Read the text aloud. Take out every word that nobody would miss.
`,
}

export const FOOTER = {
  'src/footer.js': `export const footer = 'Open from 10 to 18, closed on Mondays'
`,
  'src/serve.js': START['src/serve.js']
    .replace('import { greeting }', "import { footer } from './footer.js'\nimport { greeting }")
    .replace('...menu]', "...menu, '', footer]"),
}

/** A second project, so that there is more than one to look at. */
export const LABELS = {
  'README.md': `# Tea labels

Prints the labels for the tins of the tea house.
`,
  'package.json': `{
  "name": "tea-labels",
  "private": true,
  "type": "module"
}
`,
  'src/label.js': `/** One line of text in a frame. */
export function label(tea) {
  const edge = '-'.repeat(tea.length + 2)
  return [\`+\${edge}+\`, \`| \${tea} |\`, \`+\${edge}+\`].join('\\n')
}
`,
}
