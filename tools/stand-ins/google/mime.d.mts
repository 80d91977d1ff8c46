export interface Part {
  mimeType: string
  filename: string
  headers: { name: string; value: string }[]
  body: { size: number; data?: string }
  parts?: Part[]
}

export function parseMail(source: Uint8Array): Part
export function headerOf(headers: Part['headers'], name: string): string
/** A header as a person reads it. */
export function readable(value: string): string
/** The addresses of a list, without the names before them. */
export function addressesIn(list: string): string[]
