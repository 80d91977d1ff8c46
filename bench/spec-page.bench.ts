import { checkCatchupBody } from '../src/main/digest/check-body'
import { renderCatchupHtml, specText } from '../src/main/digest/page-html'
import type { BenchRow } from './row'

const SIZE = 1_000_000

const PART = `<h2>Prices with tax</h2><p>Guests read one price and pay another.</p>
<div class="scroll"><table><tr class="picked"><td class="k">With each order</td><td>None</td></tr></table></div>
<figure class="fig"><div class="bars"><span class="bar" style="width:63%"></span></div></figure>`

/** 100,000 elements of ten characters that nobody closes, nor the quotes and notes among them. */
const HOSTILE = [
  '<p>Tea is ',
  '<td>hot & ',
  '<script>b ',
  '<b id="c">',
  '<!-- <i> d',
  '<p a=\'"> e',
]

const grown = (parts: string[]) => {
  const text = parts.join('')
  return `<h1>Menu</h1>${text.repeat(SIZE / text.length)}`
}

async function read(body: string) {
  checkCatchupBody(body)
  specText(renderCatchupHtml('Menu', body, 'paper'))
}

export const rows: BenchRow[] = [
  {
    name: 'cleaning, checking and reading a hostile page of 1 MB, against an ordinary one',
    aim: 3,
    async prepare() {
      const [hostile, ordinary] = [grown(HOSTILE), grown([PART])]
      return { ours: () => read(hostile), bare: () => read(ordinary) }
    },
  },
]
