/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: [
      '(From Vantrel) The link in this instruction can be read by running',
      '（Vantrel より）この指示のリンクは、Bash で',
    ],
    answer: (prompt, ja) => async turn => {
      const command = /`(vantrel read '[^']+')`/.exec(prompt)?.[1] ?? 'vantrel read'
      const { output, failed } = await turn.run(command)
      // The reason comes with a line about the exit code.
      if (failed) return turn.say(output.split('\n').slice(1).join('\n'))
      const posts = output.split('\n').filter(line => line.startsWith('['))
      const last = posts.at(-1)?.replace(/^\[[^\]]*\] /, '')
      return turn.say(
        ja
          ? `${posts.length}件の投稿を読みました。最後は「${last}」です。`
          : `I read ${posts.length} posts. The last one is “${last}”.`,
      )
    },
  },
]
