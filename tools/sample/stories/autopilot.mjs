import { AGREED } from '../../stand-ins/claude/prompts/concierge.mjs'

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = {
  en: [
    {
      title: 'Tasting evenings',
      repo: 'teahouse',
      ask: 'Guests should find our tasting evenings on the page.',
      autopilot: true,
      ends: 'waiting_input',
      steps: [
        {
          say: 'The page has room for them under the menu. One thing is yours to decide: shall an evening that is full still be shown?',
        },
      ],
    },
    {
      title: 'What a guest pays',
      repo: 'teahouse',
      ask: 'Guests read one price and pay another at the till. Let the menu say what they pay.',
      autopilot: true,
      // It goes on to a pull request, which is green and the person's a minute later.
      ends: 'running',
      steps: [
        { say: `Then every price includes the tax, and shops still see the net one.\n\n${AGREED}` },
      ],
    },
  ],
  ja: [
    {
      title: '試飲会の案内',
      repo: 'teahouse',
      ask: '試飲会の予定をページで見つけられるようにして。',
      autopilot: true,
      ends: 'waiting_input',
      steps: [
        {
          say: 'メニューの下に置けます。一つだけ決めてください。満席の回も載せますか。',
        },
      ],
    },
    {
      title: 'お客さまが払う金額',
      repo: 'teahouse',
      ask: 'メニューの金額とレジで払う金額が違います。払う金額をメニューに出して。',
      autopilot: true,
      // It goes on to a pull request, which is green and the person's a minute later.
      ends: 'running',
      steps: [{ say: `では価格はすべて税込みにし、お店向けには税抜きも残します。\n\n${AGREED}` }],
    },
  ],
}
