import { play } from '../lib/play.mjs'
import { recorder } from '../lib/record.mjs'
import { system } from './run.mjs'

// Its first word is the program's name; behind it stand the program's own.
const [name = ''] = process.argv.splice(2, 1)
recorder(name)
await play(system(name, process.argv.slice(2)))
