const HEADS = ['What to hand over:', '引き継ぐもの:']

/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: [
      'Your job is to write an instruction that hands the context of the currently running session over',
      'いま走っているセッションの文脈を、別のセッションへ引き継ぐための指示文を書く係。',
    ],
    answer(prompt, ja) {
      const brief = prompt
        .split(new RegExp(`^(?:${HEADS.join('|')})$`, 'm'))
        .at(-1)
        ?.trim()
      return {
        prompt: ja
          ? `${brief}\n\nまず README.md を読み、いまの作りを確かめてから始めてください。`
          : `${brief}\n\nRead README.md first, and see how it works today before you begin.`,
      }
    },
  },
  {
    lines: [
      'Part of the work in this conversation has been handed over to another session.',
      'この会話の作業の一部を、別のセッションへ引き継いだ。',
    ],
    answer: (_, ja) =>
      ja
        ? 'わかりました。ここでは手を付けません。'
        : 'Understood. I leave it to the other session.',
  },
]
