import { play } from '../lib/play.mjs'
import { recorder } from '../lib/record.mjs'
import { gh } from './run.mjs'

/**
 * A program that answers like `gh` as far as its callers rely on it, over one JSON file that
 * describes the pretended GitHub. The README tells how a test steers it.
 */
recorder('gh')
await play(gh(process.argv.slice(2)))
