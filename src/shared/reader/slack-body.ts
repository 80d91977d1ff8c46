import type { AxNode } from './ax-tree'

/** What stands in a post beside its text: names, times, buttons, reactions and attachments. */
const SKIP = new Set([
  'c-message__sender_button',
  'c-message__reply_count',
  'c-timestamp',
  'c-message__reply_bar_description',
  'c-message_kit__file',
])
const SKIP_PREFIXES = [
  'c-pillow_file_container',
  'p-message_pane_message__compact_timestamp',
  'c-message_actions__container',
  'c-message_kit__reaction_bar',
  'p-message_file',
]

/** One text on its way: a whole body, or a block of code or a quotation inside of it. */
class Text {
  private readonly pieces: string[] = []
  /** The last piece was a line of its own, so another line goes under it. */
  private afterLine = false

  get isEmpty(): boolean {
    return this.pieces.length === 0
  }

  add(text: string, ownLine: boolean): void {
    const blank = text.trim() === ''
    if (ownLine && this.afterLine && !blank) this.pieces.push('\n')
    if (text !== '') this.pieces.push(blank ? ' ' : text)
    this.afterLine = ownLine && !blank
  }

  /** A piece with its own line breaks. */
  block(text: string): void {
    if (text !== '') this.pieces.push(text)
    this.endLine()
  }

  endLine(): void {
    this.afterLine = false
  }

  toString(): string {
    return this.pieces
      .join('')
      .split('\n')
      .map(withoutBlanksBehind)
      .join('\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim()
  }
}

/**
 * A post's text. Slack gives each line an element of its own; mentions, links and bold words stay
 * within their line. Without recursion, as a page may be nested deeper than the stack.
 */
export function bodyOf(post: AxNode): string {
  const body = new Text()
  let into = body
  const steps: (() => void)[] = []
  const visitAll = (nodes: AxNode[] = [], ownLine: boolean) => {
    for (let at = nodes.length - 1; at >= 0; at--) {
      const node = nodes[at]!
      steps.push(() => visit(node, ownLine))
    }
  }
  /** The children as a text of their own, which then goes into the present one as one block. */
  const visitBlock = ({ k }: AxNode, shape: (text: string) => string) => {
    const outer = into
    const inner = new Text()
    into = inner
    steps.push(() => {
      into = outer
      outer.block(shape(inner.toString()))
    })
    visitAll(k, true)
  }
  const visit = (node: AxNode, ownLine: boolean) => {
    const { r: role, c: classes = [], t: title = '' } = node
    const isMember = classes.some(name => name.startsWith('c-message__rollup_member'))
    if (classes.some(isSkipped)) return
    if (role === 'AXButton' && !isMember) return
    if (role === 'AXImage' || (role === 'AXGroup' && title === '\n')) return
    if (classes.includes('c-mrkdwn__br')) return into.block('\n')
    if (classes.includes('c-mrkdwn__pre')) {
      const before = into.isEmpty ? '' : '\n'
      return visitBlock(node, text => `${before}\`\`\`\n${text}\n\`\`\`\n`)
    }
    if (classes.some(name => name.includes('quote'))) return visitBlock(node, quoted)
    if (isMember) return into.add(title, false)
    if (role === 'AXStaticText') return into.add(node.v ?? '', ownLine)

    const startsLines = ownLine || classes.some(holdsLines)
    const inline =
      role === 'AXLink' || node.s === 'AXStrongStyleGroup' || (role === 'AXGroup' && !startsLines)
    if (inline) return visitAll(node.k, false)
    into.endLine()
    steps.push(() => into.endLine())
    visitAll(node.k, startsLines)
  }
  visitAll(post.k, true)
  for (let step = steps.pop(); step; step = steps.pop()) step()
  return body.toString()
}

function isSkipped(name: string): boolean {
  return SKIP.has(name) || SKIP_PREFIXES.some(prefix => name.startsWith(prefix))
}

function holdsLines(name: string): boolean {
  return (
    name === 'p-rich_text_section' ||
    name.startsWith('p-rich_text_block') ||
    name.startsWith('textRow')
  )
}

function quoted(text: string): string {
  if (text === '') return ''
  const lines = text.split('\n').map(line => `> ${line}`)
  return `${lines.join('\n')}\n`
}

/** From the end: a pattern would run over the same blanks again and again. */
function withoutBlanksBehind(line: string): string {
  let end = line.length
  while (line[end - 1] === ' ' || line[end - 1] === '\t') end--
  return line.slice(0, end)
}
