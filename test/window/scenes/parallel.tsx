import type { CardData } from '../../../src/shared/session/card'
import type { ParallelWork } from '../../../src/shared/session/parallel-tasks'
import type { Scenes } from '../scene'
import { sessionScene } from '../session-scene'

const LONG =
  'Read every place that prints a price, in the shop, the mails and the invoices, and list them'

const running: ParallelWork['running'] = [
  ['b1', 'local_bash', 'npm run dev', 40_320, null],
  ['a1', 'local_agent', LONG, 128, 'Grep'],
  ['a2', 'local_agent', '税込み価格の表示を確かめる', 12, 'mcp__browser__screenshot'],
].map(([id, type, description, seconds, lastTool]) => ({
  id: String(id),
  type: String(type),
  description: String(description),
  startedAt: Date.now() - Number(seconds) * 1000,
  lastTool: lastTool ? String(lastTool) : null,
}))

const REPORT = `## Where prices are printed

Two places compute the total by themselves. \`src/cart/total.ts\` rounds **once per order**, the invoice once per line:

\`\`\`ts
const total = lines.reduce((sum, line) => sum + Math.round(line.net * (1 + rate)), 0)
\`\`\`

| Place | Rounds | With tax |
| --- | --- | --- |
| Cart | once | yes |
| Invoice | per line | no |

1. Let both ask \`gross\`.
2. 明細ごとの端数は、合計と合わないことがあります。`

const settled: ParallelWork['settled'] = [
  {
    task: { id: 'a3', type: 'local_agent', description: 'Find what prints a price' },
    outcome: 'completed',
    summary: REPORT,
    outputFile: '',
    outputSeq: null,
    durationMs: 190_000,
  },
  {
    task: { id: 'b2', type: 'local_bash', description: 'npm test -- --reporter=verbose cart' },
    outcome: 'failed',
    summary: '',
    outputFile: '/tmp/b2',
    outputSeq: 7,
    durationMs: 61_000,
  },
  {
    task: { id: 'b3', type: 'local_bash', description: 'sleep 600' },
    outcome: 'stopped',
    summary: '',
    outputFile: '',
    outputSeq: null,
    durationMs: 1200,
  },
]

function scene(work: ParallelWork, card: Partial<CardData> = {}, press?: string) {
  return sessionScene(
    { state: 'background', backgroundTasks: work.running, ...card },
    {
      parallelWork: work,
      taskOutput: {
        text: `${'✓ cart > adds a line\n'.repeat(60)}✗ cart > with tax`,
        truncated: true,
      },
      stopBackgroundTask: { ok: false, error: 'The request timed out' },
    },
    { tab: 'parallel', press },
  )
}

export const scenes: Scenes = {
  both: scene({ running, settled }),
  running: scene({ running, settled: [] }),
  'not-stopped': scene(
    { running: running.slice(1), settled },
    {},
    '[data-parallel="item"]:nth-child(3) button',
  ),
  report: scene({ running, settled }, {}, '[data-parallel="settled"]'),
  output: scene({ running, settled }, {}, '[data-parallel="settled"]:nth-of-type(2)'),
  settled: scene({ running: [], settled }, { state: 'dormant' }),
  empty: scene({ running: [], settled: [] }, { state: 'waiting_input' }),
}
