// Reads all that the application reads in and beside a worktree by itself: `given-file.test.ts` builds and starts it.
import { dirname } from 'node:path'
import { userOnlySkills } from '../concierge/user-only-skills'
import { listPages } from '../digest/page-files'
import { worktreeShots } from '../github/shots/shot-files'
import { copyToBox } from '../instructions/box-copy'

const worktree = process.argv[2] ?? ''
const [pages, skills, shots] = await Promise.all([
  listPages(worktree),
  userOnlySkills('/nowhere', worktree),
  worktreeShots(worktree),
  copyToBox(dirname(worktree), { claudeMd: 'Be brief.', rules: [] }),
])
console.log(JSON.stringify({ pages: pages.length, skills: [...skills], ...shots }))
