import { resolve } from 'node:path'

const PICTURES = resolve(import.meta.dirname, '../../tools/sample/pictures')

/** The prompt for the page about a pull request. */
export const PAGE = { text: 'write the one-page understanding of this PR' }

/** Steps of a session that leaves pictures of a screen. `from` and `to`: which of the sample's. */
export function takePictures(screen: string, from: 'before' | 'after', to: 'before' | 'after') {
  const copy = (picture: string, side: string) =>
    `cp '${PICTURES}/en-${picture}-phone.png' '.vantrel/shots/${side}-${screen}.png'`
  return [
    { run: "mkdir -p .vantrel/shots && printf '*\\n' > .vantrel/.gitignore" },
    { run: `${copy(from, 'before')} && ${copy(to, 'after')}` },
  ]
}
