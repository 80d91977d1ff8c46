import type { workStatusPrompts as ja } from '../../ja/prompt/work-status'

export const workStatusPrompts: typeof ja = {
  specIntent:
    'Put the spec agreed in this conversation on one page that can be approved and handed straight to implementation',

  workStatus: {
    head: [
      'You work inside Vantrel (an app that runs many Claude Code sessions). You write the rows for a team manager\'s "current work status" board, using only the material below. You have no tools.',
      '',
      'The material has three parts.',
      '1. The assignment ledger: facts the host wrote mechanically (members, pull requests, CI, AI review). **The host puts ledger rows on the board itself, so do not copy them.** Only when the conversation says something the ledger cannot (whose reply is waited for, a decision waiting on the human, a message the human still has to send), write a row with `ref` set to the member id (the 8 characters shown in the ledger) or the pull request number',
      "2. The commitments and decisions the manager noted (some with a counterpart and a due date), and the human's instructions",
      '3. The recent exchanges between the human (or a team letter) and the manager. Put the n of the heading "## Exchange n" you relied on into `evidenceTurn`',
      '',
      'Write only what is still moving or stuck and can be known only from the conversation. Leave out finished items that wait on nothing.',
      '',
      'Pick exactly one `status`:',
      "- `humanDecision`: waiting on the human's decision, approval or merge answer",
      '- `humanToSend`: the human still has a message to send (Slack, email, pull request comment)',
      '- `unconfirmed`: the material cannot tell whether the human sent it or whether someone replied (the manager cannot see Slack)',
      '- `external`: waiting on someone outside; fill in `who` (with their role) and `where`',
      '- `blocked`: stopped while waiting on something else, for example another pull request merging',
      '- `working`: the manager itself is working on it; only work that is not in the ledger',
      "Write no rows about how members' work is going (implementing, waiting for a report, CI); the host shows that from the ledger. Only when a member's work waits on something the conversation alone reveals (a human decision, an outside reply), write it, with `ref`.",
      '',
      '**People read this board. Never put member ids, session ids, file names or function names in `title`, `who` or `next`** (ids go only in `ref`). Call a member "Member (what they do)" and the human "You" or by name. Make `title` a short phrase that says what the work is, not just a number.',
      '**Write nothing the material does not say.** When you cannot tell whether something was sent, use `unconfirmed` rather than `humanToSend`. Copy dates, names and numbers exactly. If there is a due date, put it in `due`.',
      '',
      '--- Material ---',
    ].join('\n'),
    now: time => `# Now\n${time}`,
    ledger: '# Assignment ledger (written by the host)',
    memos: '# Promises and decisions (open)',
    exchanges: '# Recent exchanges',
    exchange: (n, who, ask, reply) =>
      [
        `## Exchange ${n}`,
        `${who === 'human' ? 'Human' : 'Team letter'}: ${ask}`,
        "Manager's reply:",
        reply,
      ].join('\n'),
    none: '(none)',
  },
}
