import { currentLocale, t } from '../../shared/i18n'
import type { Theme } from '../../shared/shell/theme'
import { cleanBody } from './clean-body'
import { attributesOf, decodeHtml, escapeHtml, htmlPieces, KeptText } from './html'
import { styleFor } from './page-style'

const INTENT = 'quorl-intent'

/** Nothing from outside, and no scripts: it catches what the clean-up might overlook. */
const POLICY = "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'"

/** The whole page around what its writer wrote, in the language and with the purpose of now. */
export function renderCatchupHtml(title: string, body: string, theme: Theme): string {
  return `<!doctype html>
<html lang="${currentLocale()}">
<head>
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="${INTENT}" content="${escapeHtml(t.prompt.specIntent)}">
<title>${escapeHtml(title)}</title>
<style>${styleFor(theme)}</style>
</head>
<body><main class="page"><article class="doc">
${cleanBody(body)}
</article></main></body>
</html>
`
}

/** What a page says of its purpose; empty when it says nothing. */
export function intentOf(page: string): string {
  for (const piece of htmlPieces(page)) {
    if (piece.kind !== 'open' || piece.name !== 'meta') continue
    const { name, content = '' } = Object.fromEntries(attributesOf(piece.attributes))
    if (name === INTENT) return decodeHtml(content)
  }
  return ''
}

/** The text of the main heading: empty when it says nothing, null when there is none. */
export function headingOf(html: string): string | null {
  let heading: string | null = null
  for (const piece of htmlPieces(html)) {
    if (piece.kind === 'open' && piece.name === 'h1') heading = ''
    else if (heading === null) continue
    else if (piece.kind === 'text') heading += piece.text
    else if (piece.kind === 'close' && piece.name === 'h1') break
  }
  return heading && decodeHtml(heading).replace(/\s+/g, ' ').trim()
}

const UNREAD = new Set(['script', 'style', 'head'])
const BREAKS = new Set(
  'p div h1 h2 h3 h4 h5 h6 li tr section article header footer blockquote pre'.split(' '),
)

/** A page as plain text. Its reader is a model, so no layout is kept. */
export function specText(html: string): string {
  const kept = new KeptText()
  for (const piece of htmlPieces(html)) {
    if (piece.kind === 'text') kept.add(piece.text)
    else if (UNREAD.has(piece.name)) {
      if (piece.kind === 'open') kept.hide(piece.name)
      else kept.close(piece.name)
    } else if (piece.name === 'br' || (piece.kind === 'close' && BREAKS.has(piece.name))) {
      kept.add('\n')
    }
  }
  const lines = decodeHtml(kept.toString().replaceAll('&nbsp;', ' ')).split('\n')
  return lines
    .map(line => line.trim())
    .filter(line => line !== '')
    .join('\n')
}
