import type { QuorlApi } from '../../shared/api-spec'
import { setLocale } from '../../shared/i18n'

/** Puts the chosen language in place. Without an answer the window is drawn in its built-in one. */
export async function adoptLocale(
  api: Pick<QuorlApi, 'getLocale'>,
  root: HTMLElement,
): Promise<void> {
  try {
    const locale = await api.getLocale()
    setLocale(locale)
    root.lang = locale
  } catch {
    // A window in the wrong language is better than none.
  }
}
