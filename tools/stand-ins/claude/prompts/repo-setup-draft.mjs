/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: [
      'a worktree a human has already set up by hand',
      '人が手で環境構築を済ませた worktree である',
    ],
    /** Copies what can be copied, does again what the session did, and keeps what was written. */
    answer(prompt, ja) {
      const lines = prompt.split('\n')
      const found = lines.flatMap(line => {
        const [, path, where] = /^- (.+)（(.+)）$/.exec(line) ?? []
        const onlyHere = ['only in this worktree', 'worktree にだけ在る'].includes(where)
        return path ? [{ path, inRepo: !onlyHere }] : []
      })
      const current = JSON.parse(lines.findLast(line => line.startsWith('{')) ?? '{}')
      const ran = lines
        .slice(
          lines.findLastIndex(line => /^(Commands actually run|このセッションで実際に)/.test(line)),
        )
        .filter(line => line.startsWith('- '))
        .map(line => line.slice(2))
      const missing = found.filter(({ inRepo }) => !inRepo).map(({ path }) => path)
      return {
        files: [...current.files, ...found.filter(({ inRepo }) => inRepo).map(({ path }) => path)],
        commands: [...current.commands, ...ran],
        notes: missing.map(path =>
          ja ? `${path} はこの worktree にしかありません` : `Only this worktree has ${path}`,
        ),
      }
    },
  },
]
