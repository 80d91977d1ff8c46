import { App } from '../../../src/renderer/App'
import { toChatItems } from '../../../src/shared/session/transcript'
import type { TrashItem, TrashSnapshot } from '../../../src/shared/trash'
import { sampleCards } from '../cards'
import { ordinary } from '../conversation'
import type { Scene, Scenes } from '../scene'
import { makeTrashBundle, makeTrashItem } from '../trash'
import { usePresses } from '../use-presses'

const DAY = 86_400_000
const ago = (days: number) => new Date(Date.now() - days * DAY).toISOString()

const full: TrashSnapshot = {
  retention: 7,
  items: [
    makeTrashItem({
      sessionId: 'rate',
      heading:
        'Prices in the shop window follow the exchange rate of the day, but never change while somebody looks at them',
      branch: 'quorl/prices-by-rate',
      preview: {
        firstRequest:
          'Customers in Switzerland see francs. Take the rate from the bank’s list at six in the morning, and keep it for the day. Do the same for Japan, where prices have no cents, and tell me which other countries we sell to.',
        lastReply:
          'The rate is read once a day. I left the old prices in place until you say which bank. The list of countries is in notes/countries.md.',
      },
    }),
    makeTrashBundle(
      [
        {
          heading: 'Labels for the spring teas',
          branch: 'quorl/spring-labels',
          preview: {
            firstRequest: null,
            lastReply:
              'Eleven of twelve labels are printed. The last one waits for the name of the garden.',
          },
        },
        { heading: '新茶のラベルに産地と摘んだ日を入れる', branch: 'quorl/origin' },
        { heading: 'Print in two colours', branch: 'quorl/two-colours' },
        { heading: 'Check allergens against the supplier’s list', branch: 'quorl/allergens' },
        { heading: 'Round corners', branch: 'quorl/a-branch-with-a-name-that-nobody-can-remember' },
        { heading: '贈り物用の小さいラベル', branch: null, pending: true },
        ...['Prices per 100 g', 'Best before', 'Barcodes', 'Paper', 'Glue', 'Boxes'].map(
          (heading): Partial<TrashItem> => ({ heading, branch: `quorl/${heading.toLowerCase()}` }),
        ),
      ],
      { team: true, managerId: 'member-0' },
    ),
    makeTrashItem({
      sessionId: 'untitled',
      heading: '古い注文を検索で見つける',
      titled: false,
      branch: 'quorl/1224-080311',
      preview: {
        firstRequest:
          '古い注文を検索で見つけられるようにしてください。番号でも名前でも探せて、三年より前の注文は灰色で出します',
        lastReply: null,
      },
      trashedAt: ago(6),
      failure:
        "fatal: 'quorl/1224-080311' is already checked out at '/home/sample/code/acme/shop-search'\nhint: use --force",
    }),
    makeTrashItem({
      sessionId: 'held',
      heading: 'Receipts as PDF',
      branch: null,
      pending: true,
      preview: { firstRequest: 'Start after the cart is merged', lastReply: null },
      trashedAt: ago(6.5),
      busy: 'restoring',
    }),
    makeTrashItem({ sessionId: 'bare', heading: '', titled: false, trashedAt: ago(8) }),
  ],
}

export const scenes: Scenes = {
  full: opened(full),
  empty: opened({ items: [], retention: null }),
  question: opened(full, '[data-trash-bundle] [data-trash-purge]'),
  reading: opened(full, '[data-trash-open]'),
}

/** With the trash open, and one more thing pressed. */
function opened(trash: TrashSnapshot, press?: string): Scene {
  return {
    answers: {
      listSessions: sampleCards,
      listTrash: trash,
      trashConversation: () => toChatItems(ordinary),
    },
    draw: () => <Opened press={press} />,
  }
}

function Opened({ press }: { press?: string }) {
  usePresses('[data-trash="open"]', press)
  return <App />
}
