import type { Theme } from '../../shared/shell/theme'

// What the writer of a page is told it may use, `t.catchup` names: every class and every colour of
// these rules has to stand here. A class without a style looks plain, and nobody notices.

interface Palette {
  scheme: 'dark' | 'light'
  ground: string
  surface: string
  sunk: string
  line: string
  'line-strong': string
  text: string
  strong: string
  muted: string
  'c-problem': string
  'c-choice': string
  'c-design': string
  'c-build': string
  'c-picked': string
}

/** The application's own colours; where it has them for marks only, a little stronger. */
export const PALETTES: Record<Theme, Palette> = {
  vantrel: {
    scheme: 'dark',
    ground: '#17171a',
    surface: '#1e1e22',
    sunk: '#121215',
    line: '#2b2b31',
    'line-strong': '#45454e',
    text: '#ececef',
    strong: '#ffffff',
    muted: '#a5a5af',
    'c-problem': '#f0867e',
    'c-choice': '#e8b45a',
    'c-design': '#a99cf0',
    'c-build': '#86aed6',
    'c-picked': '#72c991',
  },
  classic: {
    scheme: 'dark',
    ground: '#21252b',
    surface: '#262b32',
    sunk: '#1b1f24',
    line: '#343a44',
    'line-strong': '#4d5565',
    text: '#dfe3ea',
    strong: '#ffffff',
    muted: '#a8b0be',
    'c-problem': '#ef8089',
    'c-choice': '#e5c07b',
    'c-design': '#c792ea',
    'c-build': '#7fb4d9',
    'c-picked': '#98c379',
  },
  paper: {
    scheme: 'light',
    ground: '#f8f6f3',
    surface: '#ffffff',
    sunk: '#f0ede8',
    line: '#e8e3dc',
    'line-strong': '#cdc5bb',
    text: '#1c1a18',
    strong: '#000000',
    muted: '#655f58',
    'c-problem': '#b83226',
    'c-choice': '#9a5206',
    'c-design': '#6a4bc0',
    'c-build': '#33689c',
    'c-picked': '#17743f',
  },
  black: {
    scheme: 'dark',
    ground: '#1a1b1e',
    surface: '#202125',
    sunk: '#151619',
    line: '#2e3035',
    'line-strong': '#4a4d55',
    text: '#ededf0',
    strong: '#ffffff',
    muted: '#a8aab1',
    'c-problem': '#ff8d83',
    'c-choice': '#f0b44c',
    'c-design': '#b3a1f7',
    'c-build': '#7fb2e5',
    'c-picked': '#46d483',
  },
}

export function styleFor(theme: Theme): string {
  const { scheme, ...colours } = PALETTES[theme]
  const variables = Object.entries(colours).map(([name, value]) => `--${name}: ${value};`)
  return `:root { color-scheme: ${scheme}; ${variables.join(' ')} }\n${STYLE}`
}

export const STYLE = `
* { box-sizing: border-box; }
body {
  margin: 0;
  background: var(--ground);
  color: var(--text);
  font: 15px/1.7 -apple-system, BlinkMacSystemFont, "SF Pro Text", "Hiragino Sans", "Noto Sans JP",
    "Noto Sans CJK JP", system-ui, sans-serif;
  overflow-wrap: anywhere;
  line-break: strict;
}
.page { padding: 48px 24px 96px; }
.doc { max-width: 720px; margin: 0 auto; }

h1, h2, h3, h4 { color: var(--strong); font-weight: 650; text-wrap: balance; }
h1 { margin: 0 0 8px; font-size: 28px; line-height: 1.35; }
h2 { margin: 48px 0 12px; font-size: 19px; line-height: 1.45; }
h3 { margin: 24px 0 4px; font-size: 15px; }
h4 { margin: 0 0 8px; font-size: 13px; }
p { margin: 0 0 14px; }
ul, ol { margin: 0 0 14px; padding-left: 1.5em; }
li { margin: 4px 0; }
a { color: inherit; text-underline-offset: 3px; }
b, strong { color: var(--strong); font-weight: 650; }
.lede { margin-bottom: 28px; color: var(--muted); font-size: 16px; }

.tldr {
  padding: 20px 24px;
  border: 1px solid var(--line-strong);
  border-radius: 12px;
  background: var(--surface);
}
.tldr h2 { margin: 0 0 6px; color: var(--muted); font-size: 13px; }
.tldr p { margin: 0; }
.tldr p + p { margin-top: 8px; }
.tldr b { display: block; margin-bottom: 4px; font-size: 18px; line-height: 1.55; }

.note {
  margin: 18px 0;
  padding: 12px 16px;
  border-left: 3px solid var(--line-strong);
  border-radius: 4px 8px 8px 4px;
  background: var(--surface);
}
.note > :last-child { margin-bottom: 0; }
.n-red { border-color: var(--c-problem); }
.n-amber { border-color: var(--c-choice); }

.scroll { margin: 16px 0 20px; overflow-x: auto; }
table { width: 100%; border-collapse: collapse; font-size: 14px; line-height: 1.55; }
th, td {
  min-width: 8em;
  padding: 9px 12px;
  border-bottom: 1px solid var(--line);
  text-align: left;
  vertical-align: top;
}
th { border-color: var(--line-strong); color: var(--muted); font-size: 13px; font-weight: 500; }
td > :last-child { margin-bottom: 0; }
.k { color: var(--strong); font-weight: 600; }
.picked td { background: color-mix(in srgb, var(--c-picked) 11%, var(--ground)); color: var(--strong); }
.picked td:first-child { box-shadow: inset 3px 0 var(--c-picked); }
.picked td:first-child::before { content: "✓ "; color: var(--c-picked); font-weight: 700; }
.mark-h, .mark { width: 1%; min-width: 5.5em; padding-inline: 6px; text-align: center; }
td.m-yes { color: var(--c-picked); }
td.m-no { color: var(--muted); }
.m-yes::before { content: "✓"; font-weight: 700; }
.m-no::before { content: "–"; }
.tag {
  display: inline-block;
  padding: 0 8px;
  border: 1px solid var(--line-strong);
  border-radius: 99px;
  font-size: 12px;
  white-space: nowrap;
}
.tag.yes { border-color: var(--c-picked); color: var(--c-picked); }
.tag.no { color: var(--muted); }

.steps { padding: 0; counter-reset: step; list-style: none; }
.steps > li { position: relative; margin: 0 0 16px; padding-left: 40px; counter-increment: step; }
.steps > li::before {
  content: counter(step);
  position: absolute;
  left: 0;
  width: 26px;
  border: 1px solid var(--line-strong);
  border-radius: 50%;
  color: var(--strong);
  font-size: 13px;
  font-weight: 600;
  line-height: 24px;
  text-align: center;
}
.steps h3 { margin: 0; }
.steps p { margin: 0; }

.fig { margin: 20px 0 24px; padding: 20px; overflow-x: auto; border-radius: 12px; background: var(--sunk); }
.fig > :first-child { margin-top: 0; }
figcaption { margin-top: 14px; color: var(--muted); font-size: 13px; line-height: 1.55; }
svg { display: block; width: 100%; max-height: 520px; overflow: visible; font-family: inherit; }
.fig svg { min-width: 480px; }
svg text:not([fill], [fill] *, [style]) { fill: var(--text); }
svg :is(rect, circle, ellipse, polygon):not([fill], [fill] *, [style]) { fill: var(--surface); }

.bars {
  display: grid;
  grid-template-columns: fit-content(45%) 1fr auto;
  gap: 10px 14px;
  align-items: center;
  font-size: 14px;
  line-height: 1.4;
}
.bars .row { display: contents; }
.track { height: 14px; border-radius: 3px; background: color-mix(in srgb, var(--text) 8%, transparent); }
.bar { display: block; min-width: 2px; max-width: 100%; height: 100%; border-radius: 3px; background: var(--muted); }
.bar.bad { background: var(--c-problem); }
.bar.good { background: var(--c-picked); }
.val { color: var(--strong); font-variant-numeric: tabular-nums; text-align: right; }
.cells { display: flex; flex-wrap: wrap; gap: 4px; }
.cells i { width: 16px; height: 16px; border-radius: 3px; background: var(--line-strong); }
.cells .on { background: var(--c-problem); }
.cells .ok { background: var(--c-picked); }
.ba { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 240px), 1fr)); gap: 12px; }
.side { padding: 14px 16px; border: 1px solid var(--line-strong); border-radius: 8px; font-size: 14px; }
.side > :last-child { margin-bottom: 0; }
.before { border-style: dashed; }
.before h4 { color: var(--muted); }
.after { background: var(--surface); }

code, .code, .mono { font-family: ui-monospace, "SF Mono", Menlo, "Noto Sans Mono", "Noto Sans Mono CJK JP", monospace; }
code { padding: 1px 5px; border-radius: 4px; background: var(--sunk); color: var(--strong); font-size: 0.88em; }
.code { margin: 16px 0 20px; padding: 14px 16px; overflow-x: auto; border-radius: 8px; background: var(--sunk); font-size: 13px; line-height: 1.6; overflow-wrap: normal; }
.code code { padding: 0; background: none; font-size: inherit; }
.mono { color: var(--muted); font-size: 12.5px; }
.refs { margin-top: 48px; padding-top: 16px; border-top: 1px solid var(--line); }
summary { color: var(--muted); font-size: 13px; cursor: pointer; }

@media (max-width: 560px) {
  .page { padding: 24px 16px 64px; }
  h1 { font-size: 23px; }
  .tldr { padding: 16px; }
  .fig { padding: 14px; }
}
`
