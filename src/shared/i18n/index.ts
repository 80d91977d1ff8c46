import { en } from './en'
import { type Dictionary, ja } from './ja'

export type { Dictionary } from './ja'

export type Locale = 'ja' | 'en'

/** In this order `inEveryLocale` answers. */
export const DICTIONARIES: Record<Locale, Dictionary> = { ja, en }

let locale: Locale = 'ja'

/**
 * The language in force. Read it where a text is needed and never keep one:
 * a text taken before `setLocale` stays Japanese.
 */
export let t: Dictionary = ja

export function setLocale(next: Locale): void {
  locale = next
  t = DICTIONARIES[next]
}

export function currentLocale(): Locale {
  return locale
}

export function isLocale(value: unknown): value is Locale {
  return value === 'ja' || value === 'en'
}

/** Only the first preferred language counts: English above Japanese means English. */
export function resolveLocale(configured: Locale | null, systemLanguages: string[]): Locale {
  if (configured) return configured
  return systemLanguages[0]?.toLowerCase().startsWith('ja') ? 'ja' : 'en'
}

/** Texts that were stored under the other language are found again through this. */
export function inEveryLocale<T>(pick: (dictionary: Dictionary) => T): T[] {
  return Object.values(DICTIONARIES).map(pick)
}
