import { type AxNode, walkTree } from '../src/shared/reader/ax-tree'
import { slackReader } from '../src/shared/reader/slack-reader'
import { treeOf } from '../tools/stand-ins/slack/screen.mjs'
import { slackWorld } from '../tools/stand-ins/slack/world'
import type { BenchRow } from './row'

/** As many as are ever read. */
const NODES = 20_000
const LOOKS = 20

/** A screen of Slack beside a page full of other elements. */
function largeScreen(): AxNode {
  const tree = treeOf(slackWorld())
  let count = 0
  walkTree(tree, () => {
    count++
  })
  const page = tree.k![0]!.k![0]!
  const rest = Array.from({ length: (NODES - count) / 5 }, (_, index) => ({
    r: 'AXGroup',
    c: ['c-virtual_list__item'],
    i: `item-${index}`,
    k: [1, 2, 3, 4].map(part => ({ r: 'AXStaticText', v: `Text ${part}` })),
  }))
  page.k!.splice(2, 0, { r: 'AXGroup', k: rest })
  return tree
}

export const rows: BenchRow[] = [
  {
    name: 'one look at a screen of 20,000 elements, for place, workspace and posts, against a bare walk through it',
    aim: 5,
    async prepare() {
      const tree = largeScreen()
      const many = async (look: () => unknown) => {
        for (let count = 0; count < LOOKS; count++) look()
      }
      return {
        ours: () =>
          many(() => [
            slackReader.where(tree),
            slackReader.sidebar?.workspaceLabel(tree),
            slackReader.extract(tree, null),
          ]),
        bare: () => many(() => walkTree(tree, () => true)),
      }
    },
  },
]
