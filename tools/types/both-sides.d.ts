// What both Node.js and the page have, and src/shared may therefore use.
// Everything else that only one of them has stays out on purpose.

interface URLSearchParams {
  get(name: string): string | null
  getAll(name: string): string[]
  has(name: string): boolean
  forEach(visit: (value: string, name: string) => void): void
  toString(): string
}

declare class URL {
  static canParse(url: string, base?: string | URL): boolean
  constructor(url: string, base?: string | URL)
  readonly href: string
  readonly origin: string
  readonly protocol: string
  readonly username: string
  readonly password: string
  readonly host: string
  readonly hostname: string
  readonly port: string
  readonly pathname: string
  readonly search: string
  readonly searchParams: URLSearchParams
  readonly hash: string
  toString(): string
}

declare class TextDecoder {
  constructor(label?: string, options?: { fatal?: boolean; ignoreBOM?: boolean })
  decode(input?: Uint8Array, options?: { stream?: boolean }): string
}

declare class TextEncoder {
  encode(input?: string): Uint8Array<ArrayBuffer>
}

/** One character a byte, on the side that isn't Base64. */
declare function atob(base64: string): string
declare function btoa(bytes: string): string
