import { currentLocale, type Locale } from '../../shared/i18n'

const LANGS: Record<Locale, string> = { ja: 'ja_JP.UTF-8', en: 'en_US.UTF-8' }

/** `LANG` for programs where nobody has set it: without one, some refuse to work. */
export const ownLang = () => LANGS[currentLocale()]
