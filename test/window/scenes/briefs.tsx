import { useEffect } from 'react'
import { useNavigation } from '../../../src/renderer/navigation/use-navigation'
import { useSessionActions } from '../../../src/renderer/session/session-actions'
import { useSessionView } from '../../../src/renderer/session/use-focused'
import { WindowRoot } from '../../../src/renderer/WindowRoot'
import type { BriefThread, BriefView, QuestionBrief } from '../../../src/shared/brief'
import { makeCard } from '../cards'
import { questions } from '../conversation'
import type { Answers } from '../fake-quorl'
import type { Scene, Scenes } from '../scene'
import { ShownPage } from '../session-scene'

const NET: QuestionBrief['questions'][number] = {
  terms: [
    { term: 'Gross price', meaning: 'What the customer pays, with tax' },
    { term: 'Net price', meaning: 'What the shop earns, without it' },
  ],
  // Not in the card's order, as models like it.
  options: [
    {
      label: 'Under the gross price',
      effect: 'Each line has both prices, the net one small.',
      pros: ['Fits on every screen', 'Private customers see no difference'],
      cons: ['Net prices can’t be added up at a glance'],
      fit: 'a cart that is read on a phone',
      recommended: true,
    },
    {
      label: 'In a column of its own',
      effect: 'The table gets a fifth column for business customers.',
      pros: ['Easy to compare'],
      cons: [],
      fit: 'long orders that a buyer checks line by line',
      recommended: false,
    },
  ],
  reason: 'the invoice looks the same, so nobody has to compare two tables',
  reversible: true,
  reversibleNote: 'Only the cart’s table changes',
}

const HISTORY =
  'The cart has shown net prices since the shop sold to businesses only. Today **nine of ten** customers are private, and each week some of them ask why the till wants more than the cart.'

const QUIET: BriefThread = { turns: [], answering: false, askedAt: null, stage: null }

const ready: BriefView = {
  requestId: 'q1',
  title: 'Where should the net price stand for business customers?',
  tabs: [
    {
      header: 'Net price',
      question: 'Where should the net price stand for business customers?',
      options: ['In a column of its own', 'Under the gross price (Recommended)'],
    },
  ],
  state: 'ready',
  stage: 'writing',
  startedAt: 0,
  brief: { history: HISTORY, questions: [NET] },
  threads: [QUIET],
  error: null,
}

const two: BriefView = {
  ...ready,
  tabs: [
    ...ready.tabs,
    {
      header: '税率',
      question: '税率はいつ読みますか',
      options: ['注文を開いたとき', 'レジで（推奨）'],
    },
  ],
  brief: {
    history: HISTORY,
    questions: [
      NET,
      {
        terms: [],
        options: [
          {
            label: 'レジで',
            effect: 'いつもその日の税率になります。',
            pros: ['税率が変わった日にも正しい'],
            cons: ['カートとレジで価格が違って見えることがあります'],
            fit: '注文を何日も開いておくお客さま',
            recommended: true,
          },
        ],
        reason: '間違った税率で請求すると、あとから直せません',
        reversible: false,
        reversibleNote: '出した請求書は変えられません',
      },
    ],
  },
  threads: [
    {
      turns: [
        { role: 'user', text: 'What do our competitors do?' },
        { role: 'assistant', text: 'Both that I know show it **under** the gross price.' },
        { role: 'user', text: 'And on the invoice?' },
      ],
      answering: true,
      askedAt: Date.now() - 8000,
      stage: 'reading',
    },
    QUIET,
  ],
}

const making: BriefView = {
  ...two,
  state: 'making',
  startedAt: Date.now() - 75_000,
  brief: {
    history: HISTORY,
    questions: [
      {
        terms: NET.terms,
        options: [{ ...NET.options[0], pros: undefined, cons: undefined, fit: undefined }],
      },
    ],
  },
  threads: [QUIET, QUIET],
}

const ID = 'shown'

/** The question's explainer is open from the start. */
function brief(openBrief: Answers['openBrief']): Scene {
  const card = makeCard({
    sessionId: ID,
    title: 'Prices with tax in the cart',
    state: 'waiting_permission',
    awaitingPermission: true,
  })
  return {
    answers: {
      listSessions: [card],
      historyPacked: () => new TextEncoder().encode(JSON.stringify(questions)),
      openBrief,
    },
    draw: () => (
      <WindowRoot>
        <Explained />
        <ShownPage />
      </WindowRoot>
    ),
  }
}

function Explained() {
  const { openWhenListed } = useNavigation()
  const { openBrief } = useSessionActions(ID)
  const loaded = useSessionView(ID, view => view.whole)
  useEffect(() => openWhenListed(ID), [openWhenListed])
  useEffect(() => {
    if (loaded) openBrief('q1')
  }, [loaded, openBrief])
  return null
}

export const scenes: Scenes = {
  making: brief(making),
  ready: brief(ready),
  two: brief(two),
  failed: brief({
    ...making,
    state: 'failed',
    error: 'The explainer’s claude exited (exit 1: Logged out)',
  }),
  unreachable: brief(() => Promise.reject(new Error('Closed'))),
  absent: brief(null),
}
