/** One part of a line of text. A `link` leads to a web page and nowhere else. */
export type MarkdownInline =
  | { kind: 'text' | 'code' | 'bold'; text: string }
  | { kind: 'link'; text: string; href: string }
  /** An issue or pull request of the repository that whoever draws it knows. */
  | { kind: 'ref'; number: number }

export type MarkdownBlock =
  | { kind: 'paragraph' | 'quote'; inlines: MarkdownInline[] }
  | { kind: 'heading'; level: 1 | 2 | 3; inlines: MarkdownInline[] }
  | { kind: 'code'; lang: string; text: string }
  /** `start`: the first number, where that isn't 1. A step with code in it ends the list before it. */
  | { kind: 'list'; ordered: boolean; start?: number; items: MarkdownInline[][] }
  | { kind: 'table'; header: MarkdownInline[][]; rows: MarkdownInline[][][] }
  | { kind: 'details'; summary: MarkdownInline[]; blocks: MarkdownBlock[] }

export interface MarkdownOptions {
  /** What "#12" becomes: a `ref`, or a link to that number of the named repository. */
  refs?: boolean | { owner: string; repo: string }
}
