import { expect, test } from 'vitest'
import { DICTIONARIES, type Locale, setLocale, t } from '../../shared/i18n'
import { THEMES } from '../../shared/shell/theme'
import { catchupLimits, checkCatchupBody } from './check-body'
import { cleanBody } from './clean-body'
import { headingOf, intentOf, renderCatchupHtml, specText } from './page-html'
import { PALETTES, STYLE } from './page-style'

test('the style knows every class and colour that the writer of a page is told of', () => {
  for (const { catchup } of Object.values(DICTIONARIES)) {
    const rules = [
      ...[...catchup.readabilityRules(catchupLimits()), ...catchup.figureRules],
      ...[...catchup.colorRules, catchup.parts(catchupLimits()), ...catchup.writingRules],
    ].join('\n')
    const classes = [...rules.matchAll(/class="([^"]+)"/g)].flatMap(([, names]) =>
      names!.split(' '),
    )
    // These the rules only name.
    const named = [...classes, 'bad', 'good', 'ok']
    expect(new Set(named).size).toBeGreaterThan(30)
    for (const name of named) expect(STYLE).toMatch(new RegExp(`\\.${name}\\b`))
    const colours = [...rules.matchAll(/var\(--([\w-]+)\)/g)].map(([, name]) => name)
    expect(new Set(colours).size).toBe(10)
    for (const theme of THEMES) {
      expect(Object.keys(PALETTES[theme])).toEqual(expect.arrayContaining(colours))
    }
  }
})

test('every text of a page is readable on every ground, in each theme', () => {
  const light = (hex: string) => {
    const [r, g, b] = [1, 3, 5].map(at => {
      const part = Number.parseInt(hex.slice(at, at + 2), 16) / 255
      return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!
  }
  const faint = THEMES.flatMap(theme => {
    const { scheme, ground, surface, sunk, line, 'line-strong': strong, ...texts } = PALETTES[theme]
    return [ground, surface, sunk].flatMap(behind =>
      Object.entries(texts).flatMap(([name, text]) => {
        const [low, high] = [light(behind), light(text)].sort((a, b) => a - b)
        const ratio = (high! + 0.05) / (low! + 0.05)
        return ratio < 4.5 ? `${theme}: ${name} on ${behind} ${ratio.toFixed(2)}` : []
      }),
    )
  })
  expect(faint).toEqual([])
})

test('a page keeps what it shows, and loses what could act or load', () => {
  const cases: [string, string][] = [
    ['<h1 class="a" onclick="x()">A &lt; b</h1>', '<h1 class="a">A &lt; b</h1>'],
    ['a<script>alert("</p>")</script>b', 'ab'],
    ['<SCRIPT src=x></SCRIPT >c', 'c'],
    ['<p>never closed: <script>rest', '<p>never closed: rest'],
    [
      '<me<meta>ta http-equiv=refresh content="0;url=//x">',
      'ta http-equiv=refresh content="0;url=//x">',
    ],
    ['<scr<script></script>ipt>alert(1)', 'ipt>alert(1)'],
    ['<<b>script>x', '&lt;<b>script>x'],
    ['<!-- <b>note</b> -->a<!doctype html>b<?php c ?>d', 'abd'],
    ['<img src=x onerror=y><iframe src=x>old</iframe><form><input></form>d', 'd'],
    ['<a href="javascript:x">a</a><a href="java&#115;cript:x">b</a>', '<a>a</a><a>b</a>'],
    [
      '<a href="https://a.example/?b&amp;c" ping="x">d</a>',
      '<a href="https://a.example/?b&amp;c">d</a>',
    ],
    ['<span style="width:63%">a</span>', '<span style="width:63%">a</span>'],
    [
      `<p style="background:url(//x)"><p style='background:image-set("//x" 1x)'><p style="a:u\\72l(//x)">`,
      '<p><p><p>',
    ],
    ['<path d="M0 0L8 4" marker-end="url(#tip)"/>', '<path d="M0 0L8 4" marker-end="url(#tip)"/>'],
    ['<rect fill="url(//x#a)" title=\'"><script>\'/>', '<rect title="&quot;>&lt;script>"/>'],
    ['</main></body><p id=a>5 < 6 & 7 <', '<p id="a">5 &lt; 6 & 7 &lt;'],
  ]
  for (const [written, kept] of cases) expect(cleanBody(written)).toBe(kept)
})

test('a page tells its title and its purpose, in the language in which it was made', () => {
  setLocale('ja')
  const { specIntent } = t.prompt
  const page = renderCatchupHtml('<b>"A" & B</b>', '<h1>A &amp; <i>B</i>\n</h1>', 'paper')
  setLocale('en')
  expect(page).toContain('<html lang="ja">')
  expect(page).toContain('<title>&lt;b&gt;&quot;A&quot; &amp; B&lt;/b&gt;</title>')
  expect(page.indexOf('Content-Security-Policy')).toBeLessThan(page.indexOf('<style'))
  expect(intentOf(page)).toBe(specIntent)
  expect(headingOf(page)).toBe('A & B')
  expect(specText(page)).toBe('A & B')
  expect([intentOf('<p>'), headingOf('<p>'), headingOf('<h1> </h1>')]).toEqual(['', null, ''])
})

test('a page reads as lines of text', () => {
  const html = `<HEAD><title>x</title></HEAD><style>a > b {}</style>
    <h2>One&nbsp;two</h2><p>three<br/>four <b>five</b></p><ul><li>six</li></ul> &amp;lt; <script>x`
  expect(specText(html)).toBe('One two\nthree\nfour five\nsix\n&lt; x')
})

test('a page is measured by the rules of its language', () => {
  const { check } = t.catchup
  const chars = (count: number) => 'あ'.repeat(count)
  const row = (cells: number) => `<tr><th>a</th>${'<td>b'.repeat(cells - 1)}</tr>`
  const figure = '<svg></svg>'
  const paths = 'src/a.ts, ./b/c.d.ts. src/a.ts and/or 1/2.5 x/y.json, docs/z.md'
  const cases: [Locale, string, (texts: typeof check) => string[]][] = [
    ['ja', `<p>${chars(120)}</p><table>${row(6)}</table>`, () => []],
    ['ja', `<p>${chars(121)}`, texts => [texts.longParagraph(121, 120, `${chars(40)}…`)]],
    ['en', `<p> ${chars(200)}\n&lt; ${chars(37)} </p>`, () => []],
    ['en', `<table>${row(2)}${row(7)}</table>`, texts => [texts.wideTable(7, 6)]],
    [
      'ja',
      `<table><td>${chars(31)}<td>b</td><td>${chars(50)}</table>`,
      texts => [texts.longCell(50, 30, chars(31))],
    ],
    [
      'ja',
      `<p>${chars(130)}</p>`.repeat(7),
      texts => [
        ...Array.from({ length: 5 }, () => texts.longParagraph(130, 120, `${chars(40)}…`)),
        texts.moreLongParagraphs(2),
      ],
    ],
    ['en', `<p>${paths}</p>`, texts => [texts.paths('src/a.ts / ./b/c.d.ts / x/y.json', 1)]],
    [
      'en',
      `<code>src/a.ts</code><div class="note refs"><div>${paths}</div>${paths}</div><pre>${paths}</pre>`,
      () => [],
    ],
  ]
  for (const [locale, body, issues] of cases) {
    setLocale(locale)
    expect(checkCatchupBody(body + figure)).toMatchObject({
      issues: issues(t.catchup.check),
      hints: [],
    })
  }
  setLocale('en')
  // Hints alone ask for no rewrite.
  expect(checkCatchupBody('<p>With useRef and macOS</p>')).toEqual({
    ok: true,
    issues: [],
    hints: [t.catchup.check.noFigure, t.catchup.check.camelCase('useRef / macOS')],
  })
  expect(checkCatchupBody('<div class="fig"></div>').hints).toEqual([])
})
