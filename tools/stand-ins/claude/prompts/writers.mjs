/** The first line of a part of the material, by its heading in either language. */
const part = (prompt, ...names) =>
  new RegExp(`^## (?:${names.join('|')})\\n(.*)$`, 'm').exec(prompt)?.[1]

/** The material may be in another language than the prompt. */
const isJapanese = prompt => prompt.includes('あなたは、ある人の名前で')
const wantOf = prompt => part(prompt, 'Message', '伝えたいこと')
const latestOf = prompt =>
  part(prompt, 'Their latest message', '相手の直近の投稿')?.replace(/^> /, '')

/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: [
      'You write drafts that someone sends to other people',
      'あなたは、ある人の名前で他人に送る文の案を書く係。',
    ],
    answer(prompt) {
      const ja = isJapanese(prompt)
      const latest = latestOf(prompt)
      const want = wantOf(prompt) ?? (ja ? '大丈夫です' : 'That works')
      const [main, alt, summary, other, about] = ja
        ? ['本命', '別案', '返事の案', `承知しました。${want}`, `「${latest}」への返事`]
        : ['Main', 'Alternative', 'A message', `Sure. ${want}`, `Answers “${latest}”`]
      const block = (heading, text) => `**${heading}**\n\`\`\`\n${text}\n\`\`\``
      return [latest ? about : summary, block(main, want), block(alt, other)].join('\n\n')
    },
  },
  {
    lines: ['You write the body of a mail', 'あなたは、ある人の名前で送るメールの本文を書く係。'],
    answer(prompt) {
      const want = wantOf(prompt) ?? latestOf(prompt) ?? ''
      return isJapanese(prompt)
        ? `件名: ${want.slice(0, 30)}\n\nお世話になっております。\n\n${want}\n\nよろしくお願いします。`
        : `Subject: ${want.slice(0, 30)}\n\nHello,\n\n${want}\n\nBest regards`
    },
  },
]
