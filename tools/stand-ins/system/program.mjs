import { main } from './main.mjs'

// Its first word is the program's name; behind it stand the program's own.
const [name] = process.argv.splice(2, 1)
main(name)
