import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const ROOM = 'https://app.slack.com/client/T0TEAHOUSE/C0POTTERY'

const TEXTS = {
  en: {
    title: 'Cups for the tea house',
    ask: `What do they want in ${ROOM} ? Write them that Tuesday is fine.`,
    posts: [
      ['Mio', 'The new cups came out of the kiln. Forty, and none is cracked'],
      ['Ren', 'Shall we bring them on Tuesday at nine?'],
    ],
    screen: 'pottery',
    found: 'The pottery has forty new cups and asks whether it can bring them on Tuesday at nine.',
    draft: [
      'Answers whether Tuesday at nine is fine',
      'Tuesday at nine is fine. I am there to help carry.',
      'Tuesday works, thank you! Come to the back door at nine.',
    ],
    headings: ['Main', 'Alternative'],
  },
  ja: {
    title: '茶房の湯のみ',
    ask: `${ROOM} で何と言っている？火曜で大丈夫と返事を書いて。`,
    posts: [
      ['みお', '新しい湯のみが焼き上がりました。40個、割れなしです'],
      ['れん', '火曜の9時にお持ちしていいですか？'],
    ],
    screen: '窯元',
    found: '窯元に新しい湯のみが40個あり、火曜の9時に届けてよいか訊いています。',
    draft: [
      '火曜の9時に届けてよいかへの返事',
      '火曜の9時で大丈夫です。運ぶのを手伝います。',
      '火曜でお願いします！9時に裏口へどうぞ。',
    ],
    headings: ['本命', '別案'],
  },
}

const bash = (command, output) => ({ tool: { name: 'Bash', input: { command }, output } })

/** @param {(typeof TEXTS)['en']} texts @returns {import('../stories.mjs').Story} */
function story({ title, ask, posts, found, draft, headings }) {
  const [summary, ...drafts] = draft
  const blocks = drafts.map((text, at) => `**${headings[at]}**\n\`\`\`\n${text}\n\`\`\``)
  return {
    title,
    repo: 'teahouse',
    ask,
    ends: 'waiting_input',
    steps: [
      bash(`vantrel read '${ROOM}'`, posts.map(([who, text]) => `${who}: ${text}`).join('\n')),
      { say: found },
      bash('vantrel compose', ''),
      { say: [summary, ...blocks].join('\n\n') },
    ],
  }
}

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = { en: [story(TEXTS.en)], ja: [story(TEXTS.ja)] }

/** A Slack to read from, with the right to do so. */
export function prepare({ state, slack }) {
  mkdirSync(join(state, 'frame'), { recursive: true })
  writeFileSync(join(state, 'frame', 'accessibility'), '')
  const { posts, screen } = TEXTS[/^ja/.test(process.env.LANG ?? '') ? 'ja' : 'en']
  const now = Math.floor(Date.now() / 1000)
  const conversation = (id, name, said) => ({
    id,
    name,
    posts: said.map(([who, text], at) => ({ ts: `${now - 600 + at * 60}.000100`, who, text })),
  })
  const rooms = [
    conversation('C0GENERAL', 'general', [['Mio', '🍵']]),
    conversation('C0POTTERY', screen, posts),
  ]
  Object.assign(slack, {
    // Where the person works: a link brings Slack forward, and the front goes back there.
    running: true,
    front: 'app.vantrel.desktop',
    workspaces: [
      { id: 'T0TEAHOUSE', name: 'Teahouse', host: 'teahouse.slack.com', conversations: rooms },
    ],
    screen: { workspace: 'T0TEAHOUSE', conversation: 'C0GENERAL', thread: null, at: null },
  })
}
