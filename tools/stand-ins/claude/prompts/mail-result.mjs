/** What became of a mail that the person was asked about. */
export const PROMPTS = [
  {
    lines: [
      '(From Vantrel) Result of the confirmation to send mail.',
      '（Vantrel より）メールの送信の確かめの結果です。',
    ],
    answer(prompt, ja) {
      const sent = /: (sent|送りました)/.test(prompt)
      if (ja) return sent ? 'メールを送りました。' : 'メールは送っていません。'
      return sent ? 'Your mail was sent.' : 'Your mail was not sent.'
    },
  },
]
