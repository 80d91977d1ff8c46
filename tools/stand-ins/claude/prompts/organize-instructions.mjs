const HEADS = [
  ['Product premise (do not change):', 'プロダクトの前提（書き換えない）:'],
  ['Current CLAUDE.md:', 'いまの CLAUDE.md:'],
  ['Current rules:', 'いまのルール:'],
]
const NONE = ['(none)', '（無し）', 'none = always', 'なし＝いつも']
const RULE = /^### (\S+?) ?[(（]paths: (.*)[)）]$/m

/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: ['Your job is to tidy up the instructions', '毎ターン読む指示書を整理する係。'],
    /** Says everything once: what stands there again goes. */
    answer(prompt) {
      const [premise, claudeMd, rules] = sectionsOf(prompt)
      const said = new Set(paragraphsOf(premise))
      const once = text =>
        paragraphsOf(text)
          .filter(paragraph => !said.has(paragraph) && said.add(paragraph))
          .join('\n\n')
      const [, ...parts] = rules.split(RULE)
      const tidied = []
      for (let at = 0; at < parts.length; at += 3) {
        const [name, globs, body] = parts.slice(at, at + 3)
        const paths = NONE.includes(globs) ? [] : globs.split(' ')
        tidied.push({ name, paths, body: once(body) })
      }
      return { claudeMd: once(claudeMd), rules: tidied.filter(({ body }) => body !== '') }
    },
  },
]

/** @param {string} prompt */
function sectionsOf(prompt) {
  const lines = prompt.split('\n')
  const starts = HEADS.map(heads => lines.findIndex(line => heads.includes(line)))
  return starts.map((start, at) => {
    const text = lines
      .slice(start + 1, starts[at + 1])
      .join('\n')
      .trim()
    return NONE.includes(text) ? '' : text
  })
}

/** @param {string} text */
function paragraphsOf(text) {
  return text
    .split(/\n{2,}/)
    .map(paragraph => paragraph.trim())
    .filter(Boolean)
}
