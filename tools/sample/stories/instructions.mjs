import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'

const GLOB = '---\npaths:\n  - "src/menu.js"\n---\n'

/** What sessions wrote down for the tea house, the oldest first. */
const CHANGES = {
  en: [
    {
      hoursAgo: 72,
      session: 'Greeting on the page',
      what: 'Added the rule "premise"',
      file: 'rules/premise.md',
      text: 'A small tea house greets its guests here. **They stand in the door and read with one eye**, so every page says one thing, and says it first.',
    },
    {
      hoursAgo: 50,
      session: 'Opening hours',
      what: 'Appended to CLAUDE.md',
      file: 'CLAUDE.md',
      text: '- Run `npm test` before you say that something is done',
    },
    {
      hoursAgo: 27,
      session: 'Prices with tax',
      what: 'Added the rule "prices"',
      file: 'rules/prices.md',
      text: `${GLOB}Prices are whole yen with tax. The menu shows **what a guest pays**, never more than one number.`,
    },
    {
      hoursAgo: 26,
      session: 'Menu in French',
      what: 'Added the rule "words"',
      file: 'rules/words.md',
      text: 'Names of teas are not translated. Write “Sencha”, not “green tea”.',
    },
    {
      hoursAgo: 3,
      session: 'Opening hours',
      what: 'Replaced CLAUDE.md',
      file: 'CLAUDE.md',
      text: '- Run `npm test` before you say that something is done, and open the page once\n- One pull request a change. Its title says what a guest notices\n- Ask before anything goes out on a Saturday: the house is full then',
    },
  ],
  ja: [
    {
      hoursAgo: 72,
      session: 'ページのあいさつ',
      what: 'ルール「premise」を足した',
      file: 'rules/premise.md',
      text: '小さな茶房が、ここでお客さまを迎えます。**戸口に立ったまま片目で読む人**のために、どのページも一つのことを最初に言います。',
    },
    {
      hoursAgo: 50,
      session: '営業時間',
      what: 'CLAUDE.md に足した',
      file: 'CLAUDE.md',
      text: '- 終わったと言う前に `npm test` を実行する',
    },
    {
      hoursAgo: 27,
      session: '税込み価格の表示',
      what: 'ルール「prices」を足した',
      file: 'rules/prices.md',
      text: `${GLOB}価格は税込みの整数の円。メニューには**お客さまが払う金額**だけを一つ書く。`,
    },
    {
      hoursAgo: 26,
      session: 'メニューのフランス語訳',
      what: 'ルール「words」を足した',
      file: 'rules/words.md',
      text: 'お茶の名前は訳さない。「煎茶」は Sencha と書き、green tea とは書かない。',
    },
    {
      hoursAgo: 3,
      session: '営業時間',
      what: 'CLAUDE.md を差し替えた',
      file: 'CLAUDE.md',
      text: '- 終わったと言う前に `npm test` を実行し、ページを一度開く\n- 変更一つに PR 一つ。題名にはお客さまが気づくことを書く\n- 土曜日に公開する前に必ず訊く。店がいちばん混む日だから',
    },
  ],
}

/**
 * Instructions as sessions would have written them over the last days.
 * @param {any} calls
 * @param {(title: string) => string} idOf
 */
export async function after(calls, idOf) {
  const folder = join(process.env.VANTREL_HOME ?? '', 'repo-instructions', 'sample', 'teahouse')
  mkdirSync(folder, { recursive: true })
  const git = (args, input) => execFileSync('git', args, { cwd: folder, input, stdio: 'pipe' })
  git(['init', '-q', '-b', 'main'])
  const now = Math.floor(Date.now() / 1000)
  const data = text => `data ${Buffer.byteLength(text)}\n${text}\n`
  const commits = CHANGES[await calls.getLocale()].map(
    ({ hoursAgo, session, what, file, text }) =>
      `commit refs/heads/main
committer Vantrel <instructions@vantrel.invalid> ${now - hoursAgo * 3600} +0000
${data(`${what} — ${session} (${idOf(session).slice(0, 8)})`)}M 100644 inline ${file}
${data(`${text}\n`)}`,
  )
  git(['fast-import', '--quiet'], commits.join(''))
  git(['reset', '-q', '--hard'])
}
