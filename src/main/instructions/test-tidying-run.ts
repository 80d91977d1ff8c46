// A start of the application that only takes over the instructions of a former version, and is
// killed on the way: `killed-tidying.test.ts` builds and starts it.
import { setLocale } from '../../shared/i18n'
import { testInstructions } from './test-instructions'

const [folder = '', legacy = '', answer = ''] = process.argv.slice(2)
setLocale('en')
const its = testInstructions(folder)
const book = its.open()
await book.migrate(JSON.parse(legacy))
await book.upgrade()
await book.organizeAll(async () => answer)
for (const warning of its.warnings) console.error(warning)
process.exit(0)
