import type { MarkdownBlock, MarkdownInline } from './markdown'
import { toBlocks } from './to-blocks'

/** How a text reads once it is drawn: without marks and addresses, each block on lines of its own. */
export function markdownText(source: string): string {
  return toBlocks(source, { refs: true }).flatMap(blockTexts).join('\n')
}

function blockTexts(block: MarkdownBlock): string[] {
  switch (block.kind) {
    case 'code':
      return [block.text]
    case 'list':
      return block.items.map(inlineText)
    case 'table': {
      // What a row has too many isn't drawn.
      const columns = block.header.length
      return [block.header, ...block.rows].flatMap(row => row.slice(0, columns).map(inlineText))
    }
    case 'details':
      return [inlineText(block.summary), ...block.blocks.flatMap(blockTexts)]
    default:
      return [inlineText(block.inlines)]
  }
}

function inlineText(inlines: MarkdownInline[]): string {
  return inlines.map(part => (part.kind === 'ref' ? `#${part.number}` : part.text)).join('')
}
