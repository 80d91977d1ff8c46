import type { Dictionary } from '../ja'
import { GENERAL_TERMS } from './prompt/shared-sentences'

export const catchup: Dictionary['catchup'] = {
  noTools:
    'You cannot use any tools. Do not read files or the repository. Do not write tool calls; use only the text below as material and return exactly the requested output.',
  clipped: '… (truncated)',
  entry: { assistant: '[AI]', user: '[Instruction]', tool: '[Tool]' },
  unknown: '(unknown)',
  cardSummary: (request, entries) => [
    'Your job is to summarize the state of an AI coding session. From the session log below, output only the following JSON. Do not output any characters other than the JSON.',
    '{"checklist": [{"label": "step name (under 20 characters)", "done": true|false}] (2 to 6 steps toward the request)}',
    '',
    `# User request\n${request}`,
    '',
    `# Session log (newest at the bottom)\n${entries}`,
  ],
  diffTableHead: ['| File | Change | Added | Removed |', '| --- | --- | --- | --- |'],
  diffDropped: n =>
    `(${n} more ${n === 1 ? 'file is' : 'files are'} too long; listed in the table only)`,
  diffTableTitle: '#### Changed files (this table is authoritative for the added/removed counts)',
  diffBodyTitle: '#### Diff body (lock files and generated files omitted)',
  readabilityRules: l => [
    'Readability rules (highest priority):',
    `- Each paragraph (<p>) is at most ${l.paragraph} characters. If one is longer, do not trim its sentences; split it by moving the content into a table, a numbered list or subheadings`,
    '- Before writing a section, decide which shows it best: a figure, a table, a numbered list or prose. Around a figure or table, keep the prose to one or two sentences',
    '- Compare options in a table whose columns are the aspects that were weighed (behavior, blast radius, remaining risk). Mark the row of the chosen option with class="picked", one row per table',
    '- Show a change in behavior as a before-and-after table (Situation | Before | Now), in terms of what can be observed, not of the implementation',
    '- What the reader should check with their own eyes goes in <ol class="steps">: one action per item, with the result they should see',
    `- Tables are at most 10 rows and ${l.columns} columns. Cells are at most ${l.cell} characters. A complete listing does not help anyone decide, so group and summarize long ones`,
    '- For yes-or-no columns, use <th class="mark-h"> for the heading and <td class="mark m-yes"> or <td class="mark m-no"> for the cells. They are narrow, so one table may hold up to three of them, counted in its column limit',
    '- One claim per figure or table. No figure that only repeats the prose',
  ],
  figureRules: [
    'Figures (only inline SVG and CSS; external files, CDNs and web fonts cannot be loaded):',
    '- Differences in quantity (times, counts, occurrences) become horizontal bars. **Whenever two or more numbers stand side by side, consider this first**',
    '  <div class="bars"><div class="row"><span>Label</span><span class="track"><span class="bar" style="width:63%"></span></span><span class="val">780px</span></div>…</div>',
    '- A bar’s width is its percentage of the largest value. Choose its color by adding a class to bar (none is gray, bad is red, good is green). A quantity that is neither good nor bad gets no color',
    '- How far something reaches becomes a grid with one cell per item (on is red, ok is green, unmarked is gray)',
    '  <div class="cells"><i class="on"></i><i></i>…</div>',
    '- A change of shape becomes two columns, before and after',
    '  <div class="ba"><div class="side before"><h4>Now</h4>…</div><div class="side after"><h4>After</h4>…</div></div>',
    '- Time flows, interruptions, races, loops and branches become an inline <svg>. Size it with viewBox and write no width',
    '- Wrap every figure in <figure class="fig">, with one line in <figcaption> saying where to look',
    '- Use logical names inside figures too. Proper names that mean something outside this project stay as they are',
  ],
  colorRules: [
    'Colors (write CSS variables, never hex color codes; use the same variables for SVG fill and stroke):',
    '- Five colors carry meaning: var(--c-problem) problem, cause, failure / var(--c-choice) consideration, caution, trade-off / var(--c-design) design, data structure / var(--c-build) implementation, action / var(--c-picked) resolution, chosen',
    '- These carry none: var(--text) prose / var(--muted) supplementary / var(--strong) emphasis / var(--line-strong) rules / var(--sunk) sunken surface',
    '- Color only text, lines and figure parts, and only where that one spot carries the meaning. Never headings, backgrounds or decoration',
    '- A color means the same in prose and in figures. Nothing that is not a problem is red (--c-problem)',
    '- Do not add colors to these five',
  ],
  parts: l =>
    [
      'Available parts (do not invent classes. If you think you need a look that is not here, the structure is usually wrong):',
      '<h1>Title</h1>',
      '<p class="lede">One line saying what this is about</p>',
      '<div class="tldr"><h2>Bottom line</h2><p><b>The conclusion in one sentence.</b> One or two sentences to support it.</p></div>',
      '<h2>A heading in the subject’s own words</h2>',
      `<p>Prose (at most ${l.paragraph} characters)</p>`,
      '<div class="note">…</div> a boxed remark: class="note n-red" for a problem, class="note n-amber" for a caution, class="note" otherwise. At most one per section',
      '<div class="scroll"><table>…</table></div> every table stands inside scroll',
      'Inside tables: <td class="k">row heading</td> / <tr class="picked">the chosen row</tr> / <span class="tag yes">Adopted</span> / <span class="tag no">Dropped</span>',
      '<ol class="steps"><li><h3>What to do</h3><p>Why, and what to watch for</p></li></ol>',
      '<figure class="fig">…figure…<figcaption>One line on how to read it</figcaption></figure>',
      '<pre class="code">code</pre> identifiers in running text are <code>useRef</code>',
      '<details class="refs"><summary>Names used on this page, and their names in the code</summary><div class="scroll"><table>…<td class="mono">path/to/file.ts</td>…</table></div></details>',
    ].join('\n'),
  writingRules: [
    'Writing rules:',
    '- Before using a term, describe the phenomenon it refers to',
    '- Names that only mean something inside this project (file paths, functions, tables, classes) appear neither in prose nor in tables. Use a name the reader understands, and put a table of those names and their names in the code in <details class="refs">',
    `- ${GENERAL_TERMS} (the rule above about describing the phenomenon before a term adds the phenomenon; it does not remove the term)`,
    '- Names that mean something outside this project (libraries, APIs, language features, commands) are written exactly, inside <code>',
    '- Copy the numbers of added and removed lines from the "Changed files" table in the material. Do not recount them from the diff',
    '- Write nothing you cannot confirm by reading. Do not state a guess as a fact',
    '- Do not try to cover everything. Write only what the reader needs in order to decide',
  ],
  toolRules: [
    'Tools:',
    '- The working directory is the working tree that holds this change. Read / Grep / Glob are available',
    '- Assumptions that do not show in the diff (callers, type definitions, existing mechanisms): read and confirm them before you write about them',
    '- The diff in the material is a slightly older snapshot. Where it and the working tree disagree, the working tree is right',
    '- You cannot change anything, only read',
  ],
  noNarration: 'Do not narrate tool calls either.',
  htmlOnly: [
    '**Output only the HTML body.** Do not write <html> / <head> / <body> / <style> / <script> (the receiver already has the skeleton and CSS).',
    'Do not wrap it in a code fence and do not add a greeting; return the body itself, starting with <h1>.',
  ],
  request: request => `# User request\n${request}`,
  readerTitle: reader => `# Reader\n${reader}`,
  specReader:
    'The person who ran this conversation, and who now decides from this page whether to approve what will be built. Once approved, this page becomes the body of the parent issue as it stands, and the implementation runs on its own without asking anyone. So the reader wants not the history but **what will be built, and what is promised not to be built**. Leave nothing vague that could be approved by mistake.',
  specSections: [
    '- <h2> Problem — what hurts today (as behavior one can observe; not the solution)',
    '- <h2> Solution — what will be built (what changes, and how, from the user’s point of view)',
    '- <h2> Decisions — how each open point was decided (with the rejected options and why, as a table)',
    '- <h2> Out of scope — what lies outside this piece of work (left unsaid, the implementation grows into it)',
    '- <h2> Test seams — how to tell that the work is complete (the entry points called from outside, and the behavior verified there; only what the conversation agreed on, the rest goes under "Still undecided")',
    '- <h2> Still undecided — only when there is something (otherwise leave the section out)',
  ],
  specRole:
    'Your job is to write a one-page **spec** for what will be built. A human reads and approves it, and the approved content becomes the implementation contract as is.',
  specShape: [
    '# Output shape',
    'Always start with the <h1> title (the name of what will be built, as a sentence describing what it does), a one-line <p class="lede">, and the <div class="tldr"> bottom line.',
    'After that, add the following sections **in this order**.',
  ],
  specCautions: [
    '**Do not write anything this conversation has not decided yet as if it were decided.**',
    'What is undecided goes under "Still undecided". The person who approves the spec decides it later.',
    '**This is not an implementation plan.** Say what must be true for the work to be done, not which files change and how.',
  ],
  specMaterial: body => `# Material from this conversation (diff and history)\n${body}`,
  retryHead: [
    'The piece you just wrote breaks some of the readability rules. **Keep the content the same**, fix only what breaks the rules, and return the whole piece.',
    'Output only the HTML body. No code fence, no preamble. Do not use tools.',
  ],
  retryIssues: '# What to fix (fix all of them)',
  retryHints: '# Also worth revisiting (ignore if the subject does not call for it)',
  retryPrevious: '# Your previous output',
  check: {
    longParagraph: (length, limit, quote) =>
      `A paragraph is ${length} characters long (limit ${limit}). Do not trim sentences; move the content into a table, numbered list, or subheadings and split it: "${quote}"`,
    moreLongParagraphs: n =>
      `${n} more ${n === 1 ? 'paragraph exceeds' : 'paragraphs exceed'} the limit. Split all of them`,
    paths: (shown, more) =>
      `File paths appear in prose or tables (${shown}${more > 0 ? ` and ${more} more` : ''}). Refer to them in plain English in the body, and keep physical names only in the "where to start reading" mapping table (class="refs")`,
    wideTable: (columns, limit) =>
      `A table has ${columns} columns (limit ${limit}). Narrow the axes or split it into two tables`,
    longCell: (longest, limit, quote) =>
      `Table cells are too long (longest ${longest} characters, limit ${limit}): "${quote}". This does not belong in a table; move it to the body or a note`,
    noFigure:
      'There are no figures. If the subject involves flow over time, races, differences in quantity, or a change of shape, show it with a figure instead of prose',
    camelCase: shown =>
      `The prose contains words that look like identifiers (${shown}). Library names, APIs, and language features may stay exactly as they are. If they are names that only exist in this project, replace them with plain English`,
  },
}
