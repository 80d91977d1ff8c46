/** One part of a line of text. A `link` leads to a web page and nowhere else. */
export type MarkdownInline =
  | { kind: 'text' | 'code'; text: string }
  | { kind: 'bold' | 'italic' | 'struck'; inlines: MarkdownInline[] }
  | { kind: 'link'; inlines: MarkdownInline[]; href: string }
  /** An issue or pull request of the repository that whoever draws it knows. */
  | { kind: 'ref'; number: number }

export type MarkdownBlock =
  | { kind: 'paragraph'; inlines: MarkdownInline[] }
  | { kind: 'heading'; level: 1 | 2 | 3 | 4 | 5 | 6; inlines: MarkdownInline[] }
  | { kind: 'quote'; blocks: MarkdownBlock[] }
  | { kind: 'code'; lang: string; text: string }
  | { kind: 'rule' }
  /** `start`: the first number, where that isn't 1. `loose`: its items stand apart. */
  | { kind: 'list'; ordered: boolean; start?: number; loose: boolean; items: MarkdownBlock[][] }
  /** A row may have fewer cells than the header, and never has more. */
  | { kind: 'table'; header: MarkdownInline[][]; rows: MarkdownInline[][][] }
  | { kind: 'details'; summary: MarkdownInline[]; blocks: MarkdownBlock[] }

export interface MarkdownOptions {
  /** What "#12" becomes: a `ref`, or a link to that number of the named repository. */
  refs?: boolean | { owner: string; repo: string }
}

/** What is read of it. */
export function inlineText(inlines: MarkdownInline[]): string {
  return inlines
    .map(part => {
      if (part.kind === 'ref') return `#${part.number}`
      return 'inlines' in part ? inlineText(part.inlines) : part.text
    })
    .join('')
}
