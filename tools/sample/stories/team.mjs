import { homedir } from 'node:os'
import { join } from 'node:path'
import { patiently } from '../patience.mjs'
import { atLength, commit } from './sessions.mjs'

/**
 * A team of four: one works, one waits for its checks, one for the first, and one is done. Its board has
 * something in every column but one, and something to decide.
 */
const TEAM = {
  en: {
    name: 'Tea by mail',
    ask: 'Guests want to order our tea from home. Let them, with a price for the delivery and a mail that thanks them.',
    form: [
      'Order form',
      'Let guests choose their teas on a page of its own, and send the order to us.',
    ],
    price: ['Delivery prices', 'Work out what a parcel costs, by its weight.'],
    mail: ['Thank-you mail', 'Thank each guest for the order by mail.'],
    compare: ['What others charge', 'Look up what other tea houses charge for a delivery.'],
    post: "'Ask the post office for a discount' --with 'Ann, post office' --due Friday",
    said: 'Three members are at it. The mail needs the order form first, so it starts once that is merged.\n\nAnn at the post office looks into a discount. Shall guests abroad be able to order too?',
    compareDone: 'Others charge between 500 and 900, and nothing from 5,000 on.',
    formSays: 'An order needs a name, an address and at least one tea. I begin with the page.',
    formNext: 'The page is there. Next comes what happens when nobody fills in the address.',
    formDone: 'Guests can order on a page of its own.',
    priceDone: 'A parcel costs 520 up to one kilogram, and 730 above. The pull request is open.',
  },
  ja: {
    name: 'お茶の通販',
    ask: 'お客さまが家からお茶を注文できるようにしてください。送料も出して、注文のお礼のメールも送りたいです。',
    form: ['注文フォーム', '注文のページを作り、選んだお茶の注文がお店に届くようにしてください。'],
    price: ['送料の計算', '荷物の重さから送料を計算できるようにしてください。'],
    mail: ['お礼のメール', '注文してくれたお客さまに、お礼のメールを送ってください。'],
    compare: ['ほかの店の送料', 'ほかのお茶屋さんの送料を調べてください。'],
    post: "'郵便局に送料の割引を頼む' --with '郵便局の田中さん' --due 金曜日",
    said: '三本の配下が進めています。メールは注文フォームが要るので、そちらがマージされたら始まります。\n\n割引は郵便局の田中さんが調べてくれています。海外からも注文できるようにしますか？',
    compareDone: 'ほかの店は 500 円から 900 円で、5,000 円からは無料です。',
    formSays: '注文には名前、住所、お茶がひとつ以上要ります。ページから始めます。',
    formNext: 'ページはできました。次は、住所が空のときの動きを決めます。',
    formDone: '専用のページで注文できるようになりました。',
    priceDone: '一キロまで 520 円、それより重い荷物は 730 円です。PR を出しました。',
  },
}

const PRICE = `/** What a parcel of this many grams costs. */
export const delivery = grams => (grams <= 1000 ? 520 : 730)
`

const openPr = title => [
  { run: 'git push -q -u origin HEAD' },
  { run: `gh pr create --title '${title}' --body ''` },
]

/** What the manager and its members do, known by the words that each is given. */
export const TURNS = Object.values(TEAM).flatMap(texts => {
  const { ask, form, price, mail, compare, post, said } = texts
  const { formSays, formNext, formDone, priceDone, compareDone } = texts
  const spawn = ([heading, text], after = '') => ({
    run: `vantrel spawn '${heading}' ${after}'${text}'`,
  })
  const first = `$(vantrel sessions | grep -F '${form[0]}' | head -1 | awk '{ print $1 }')`
  return [
    {
      if: { text: ask },
      steps: [
        ...[spawn(form), spawn(price), spawn(mail, `--after "${first}" `), spawn(compare)],
        ...[{ run: `vantrel memo add ${post}` }, { say: said }],
      ],
    },
    { if: { text: compare[1] }, steps: [{ say: compareDone }] },
    {
      if: { text: price[1] },
      steps: [
        { write: { file: 'src/delivery.js', text: PRICE } },
        commit(price[0]),
        ...openPr(price[0]),
        { say: priceDone },
      ],
    },
    {
      if: { text: form[1] },
      steps: [
        { say: formSays },
        { write: { file: 'src/order.js', text: 'export const order = []\n' } },
        commit(form[0]),
        ...atLength(formNext, formDone),
        ...openPr(form[0]),
      ],
    },
  ]
})

export async function beside(calls) {
  const { name, ask } = TEAM[await calls.getLocale()]
  const started = await calls.launchTeam(join(homedir(), 'code', 'teahouse'), { title: name })
  if (!started.ok) throw new Error(started.reason)
  const { sessionId } = started
  const until = is =>
    patiently(async () => {
      const cards = await calls.listSessions()
      return is(cards.find(card => card.sessionId === sessionId))
    }, 100)
  await until(card => card?.state === 'waiting_input')
  await calls.send(sessionId, ask)
  // It goes on while it is looked at.
  const isGiven = card => card?.teamLedger?.length === 4
  await until(isGiven)
  // The new screens read the board by themselves, and may be chosen later.
  until(card => isGiven(card) && card.state === 'waiting_input')
    .then(() => calls.refreshWorkBoard(sessionId))
    .catch(() => {})
}
