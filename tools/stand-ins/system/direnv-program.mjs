import { main } from './main.mjs'

main('direnv')
