import { attributesOf, htmlPieces, KeptText } from './html'

const words = (text: string) => new Set(text.trim().split(/\s+/))

/** What a page may show. Nothing of it acts or loads by itself. */
const ELEMENTS = words(`
  h1 h2 h3 h4 h5 h6 p br wbr hr div section header footer span a
  b strong i em u s small mark sub sup abbr cite q blockquote code kbd samp var pre del ins
  ul ol li dl dt dd details summary figure figcaption
  table caption colgroup col thead tbody tfoot tr th td
  svg g path rect circle ellipse line polyline polygon text tspan desc
  foreignobject defs marker lineargradient radialgradient stop clippath mask pattern
`)

/** These go with their content, which nobody is meant to read. */
const WITH_CONTENT = words(
  'script style head title template iframe object noscript noembed noframes textarea select xmp',
)

/** Any words may stand here. */
const PLAIN = words('class id title lang dir scope role')

/** What stands here counts as style, which can load. */
const STYLED = words(`
  style open start reversed colspan rowspan span width height
  viewbox preserveaspectratio transform d points x y x1 y1 x2 y2 dx dy cx cy r rx ry
  fill fill-opacity fill-rule stroke stroke-width stroke-opacity stroke-dasharray stroke-dashoffset
  stroke-linecap stroke-linejoin stroke-miterlimit vector-effect opacity color
  font-size font-weight font-family font-style letter-spacing text-anchor dominant-baseline
  alignment-baseline baseline-shift text-decoration textlength lengthadjust rotate
  marker-start marker-mid marker-end markerwidth markerheight markerunits refx refy orient
  offset stop-color stop-opacity gradientunits gradienttransform spreadmethod fx fy
  clip-path clip-rule mask patternunits patterntransform pathlength
`)

/** Parts of the same picture, such as the head of an arrow. */
const OWN_PARTS = /url\(#[\w-]+\)/g
/** Without a quote, an escape and `url`, no style can name an address. */
const MAY_LOAD = /["'\\&]|url/i
const ADDRESS = /^(?:https?:\/\/|mailto:|#)/i

/**
 * The body of a page without all that could act or load: its writer has read what strangers wrote.
 * Every tag is written anew, and any other "<" becomes text, so that nothing which is left can join
 * into a tag.
 */
export function cleanBody(html: string): string {
  const kept = new KeptText()
  for (const piece of htmlPieces(html)) {
    if (piece.kind === 'text') kept.add(piece.text.replaceAll('<', '&lt;'))
    else if (WITH_CONTENT.has(piece.name)) {
      if (piece.kind === 'open') kept.hide(piece.name)
      else kept.close(piece.name)
    } else if (!ELEMENTS.has(piece.name)) continue
    else if (piece.kind === 'close') kept.add(`</${piece.name}>`)
    else kept.add(cleanTag(piece.name, piece.attributes))
  }
  return kept.toString()
}

function cleanTag(element: string, attributes: string): string {
  let kept = `<${element}`
  for (const [name, value] of attributesOf(attributes)) {
    const isSafe =
      PLAIN.has(name) ||
      name.startsWith('aria-') ||
      (STYLED.has(name) && !MAY_LOAD.test(value.replace(OWN_PARTS, ''))) ||
      (element === 'a' && name === 'href' && ADDRESS.test(value))
    if (isSafe) kept += ` ${name}="${value.replaceAll('"', '&quot;').replaceAll('<', '&lt;')}"`
  }
  // The parts of a picture end there.
  return attributes.endsWith('/') ? `${kept}/>` : `${kept}>`
}
