// Reads all that the application reads of a worktree by itself: `given-file.test.ts` builds and starts it.
import { userOnlySkills } from '../concierge/user-only-skills'
import { listPages } from '../digest/page-files'
import { worktreeShots } from '../github/shots/shot-files'

const worktree = process.argv[2] ?? ''
const [pages, skills, shots] = await Promise.all([
  listPages(worktree),
  userOnlySkills('/nowhere', worktree),
  worktreeShots(worktree),
])
console.log(JSON.stringify({ pages: pages.length, skills: [...skills], ...shots }))
