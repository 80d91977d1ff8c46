const SEASON = `export const season = ['Shincha', 'Sakura sencha']
`

const MENU = `import { season } from './season.js'

export const menu = [...season, 'Sencha', 'Hojicha', 'Genmaicha']
`

/** Work that stands at each of the places it passes on its way out. */
const steps = ({ commit, title, next, guide, said }) => [
  { write: { file: 'src/season.js', text: SEASON } },
  { run: `git add -A && git commit -q -m '${commit}'` },
  { run: 'git push -q -u origin HEAD' },
  { run: `gh pr create --title '${title}' --body ''` },
  { write: { file: 'src/menu.js', text: MENU } },
  { run: `git commit -q -a -m '${next}'` },
  { write: { file: 'docs/season.md', text: guide } },
  { run: "sed -i.old 's/small tea house/tea house/' README.md && rm README.md.old" },
  { say: said },
]

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = {
  en: [
    {
      title: 'Teas of the season',
      repo: 'teahouse',
      ask: 'Put the teas of the season first on the menu, and write down how they change.',
      ends: 'waiting_input',
      steps: steps({
        commit: 'List the teas of the season',
        title: 'Teas of the season',
        next: 'Begin the menu with the season',
        guide:
          '# Teas of the season\n\nThey change **four times a year**:\n\n| From | Tea |\n|---|---|\n| March | Sakura sencha |\n| May | Shincha |\n',
        said: 'The pull request is open. The menu and a short guide are still here: have a look at the changes.',
      }),
    },
  ],
  ja: [
    {
      title: '季節のお茶',
      repo: 'teahouse',
      ask: '季節のお茶をメニューの最初に出して、入れ替えの決まりも書いておいてください。',
      ends: 'waiting_input',
      steps: steps({
        commit: '季節のお茶を並べる',
        title: '季節のお茶',
        next: 'メニューを季節のお茶から始める',
        guide:
          '# 季節のお茶\n\n**年に四回**入れ替えます。\n\n| 月 | お茶 |\n|---|---|\n| 三月 | 桜煎茶 |\n| 五月 | 新茶 |\n',
        said: 'PR を出しました。メニューと短い案内はまだ手元にあります。変更のタブで見てください。',
      }),
    },
  ],
}
