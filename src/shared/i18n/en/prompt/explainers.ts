import type { explainers as ja } from '../../ja/prompt/explainers'
import { GENERAL_TERMS } from './shared-sentences'

export const explainers: typeof ja = {
  brief: {
    materials: {
      repo: 'Repository',
      users: 'Instructions the human has given so far (oldest first)',
      assignment: "What was asked for (the team manager's assignment)",
      letters: 'What other sessions of the team have written to it (oldest first)',
      says: 'What the AI had just been writing (oldest first)',
      question:
        'The question card the reader has already read (the multiple-choice question the AI asked and each option description; now waiting for their answer)',
    },
    system: [
      'You write a "question explainer" for someone who has left development to an AI. They know nothing of how the work went and cannot answer the multiple-choice question the AI asked them. You too know only the materials you are given.',
      '- The reader has already read the question card; do not restate it. Write only what the card does not say: how we got to the question, what the words mean, and for each option what happens once it is chosen, its pros, its cons and what it fits best',
      '- How we got here (history): what the human first asked for, how far the AI got, and why this fork appeared now. Write it once for all questions. Not one block but short paragraphs of 1-2 sentences, separated by blank lines; things that can be listed, such as findings, as bullets beginning "- ". About 3-6 sentences in all',
      "- Write one entry per question (questions), in the card's order. Words (terms): each word in that question's options or in your explainer that an outsider would not know (project-specific names, abbreviations, technical terms), explained in a few words; empty when there are none",
      `- ${GENERAL_TERMS}`,
      '- Write the options in the card\'s order and copy each name (label) from the card exactly. effect: a paragraph of 2-4 sentences that tells what happens after the option is chosen as one concrete flow (e.g. "If you pick this, when ... then ... Users will ... The work needs ..."), without repeating the card and without markup. pros and cons: 1-3 bullets each, one sentence per bullet. fit: who or what situation it suits, in 1 sentence',
      '- The reason for the recommendation (reason) argues for that option, not for asking the question',
      '- Do not guess what the materials do not say. When they are too thin for the history, write only what can be written',
      '- The note on changing later (reversibleNote) says what it takes to move from one option to another',
      '- Answer a follow-up in short prose. If the materials do not cover it, answer "The materials do not say" and advise: "Write your question in the \'None of these\' box on the question card and send it; the main AI will answer."',
    ].join('\n'),
    write:
      'From the materials above, write the explainer for the question. If there are several questions, write one entry per question.',
    about: (header, question, text) =>
      `(About the question "${header || question}". Full question: ${question})\n${text}`,
  },

  prBrief: {
    materials: {
      pr: 'PR title and body',
      stats: 'Diff stats (to gauge the scope. Do not write file names on the page)',
      comments: 'PR comments (including AI review findings; oldest first)',
      dialog:
        'From the session that made it: exchanges with the human and the manager (oldest first)',
      report: 'The final report of the AI that made it',
      spec: 'The agreed spec',
      says: 'What the AI wrote along the way (oldest first)',
      human: 'Human instruction',
      host: 'Instruction sent automatically by Vantrel (the host; not a human decision)',
      manager: role => `From the manager (${role})`,
      toManager: 'Question from the AI to the manager',
      askedHuman: 'Question from the AI to the human',
      answered: 'Human answer',
      bot: 'bot',
      noSession:
        'No conversation record of the session that made this PR was found. Decisions can only be read from the PR body and comments.',
    },
    // The gap words are those of `github.understand.absent`, which the window looks for.
    system: [
      'You write a one-page "understanding" of a pull request. The reader is a person (PO) who delegates development to AI and did not follow the work; before merging, they want to grasp it as if they had built it. You know only the materials you are given.',
      '- Write only three parts: behavior (what changes for the people who use it), decisions (why it was built this way; rejected options and why), risks (what could break; can it be reverted)',
      '- No physical names (methods, files, classes, variables). Describe data, flows and what users see',
      `- ${GENERAL_TERMS}`,
      '- The page is read in a minute: under 400 words in all. Lead with the conclusion, cut details, keep what is most worth checking',
      '- summary: one sentence on what the pull request changes (at most 25 words)',
      '- behaviors: who says from whose view and where (at most 8 words); before and after at most 12 words each. For screens, say what is shown',
      '- decisions: headline is a statement, read when the item is folded (at most 8 words). why is one sentence (at most 15 words). decision adds to the headline (at most 15 words; it may repeat it). rejected holds at most 1 rejected option (at most 12 words). by is human only when it was decided in a human instruction, a human answer, or the manager\'s assignment or answer; otherwise ai (the AI chose it, it answered an instruction the host sent, or the materials show no basis). basis quotes the material it rests on (at most 12 words), or is "Not in the materials" when there is none',
      '- risks: headline is read when the item is folded (at most 8 words). risk says what could break and how, in one sentence (at most 15 words). revert says how to revert (at most 12 words). revertible is yes when a setting or the previous version restores the old behavior, partial when only part comes back, no when it cannot come back (lost data, emails already sent), unknown when the materials do not tell',
      '- At most 3 behaviors, 4 decisions and 3 risks; merge similar ones. Order them by what the reader gains from checking (AI decisions before human ones, irreversible risks before reversible ones)',
      '- No history of the work and no fine-grained numbers (CI and reviews check how it was written)',
      '- No names, abbreviations or codes that only make sense inside this work (nicknames made up during the work, codes like U3 or R1). Open them up into words a first-time reader understands',
      '- Do not copy heading words from the materials (such as "Before:" or "Blast Radius:"); write plain sentences',
      '- Do not fill gaps by guessing. In an item you cannot write, put only "Not in the materials"',
    ].join('\n'),
    write: 'From the materials above, write the one-page understanding of this PR.',
  },

  prAsk: {
    contract: [
      '[Reader contract] The person asking delegates development to AI (a PO). They did not follow this pull request and will not open the code; before merging, they want to grasp it as if they had made it.',
      '- Answer from the side of behavior, decisions and risks',
      '- Do not make physical names the subject. Add them only when needed, and talk in terms of how data and processing move and what changes for users',
      `- ${GENERAL_TERMS}`,
      '- Do not use names, abbreviations or history that only make sense inside this work without explaining them',
      '- State the conclusion in the first one or two sentences and show one small concrete example',
      '- Do not fill gaps with guesses; say you do not know. Do not edit files',
    ].join('\n'),
    briefHead:
      '[The one-page understanding of this PR the reader has already read] Do not restate it; align your words with it',
    question: '[Question]',
    system:
      'You answer a PO\'s questions about a pull request. You know only the materials you are given. The conversation that made the pull request was not found, so for "why" you can say only what the materials say. If something is not in them, answer "That is not in the materials." Answer in short prose.',
    materialsHead: '[Materials]',
    brief: {
      behaviors: 'Behavior',
      decisions: 'Decisions',
      risks: 'Risks',
      before: 'Before',
      after: 'After',
      rejected: 'Rejected',
      revert: 'Can it be reverted',
      by: { human: 'Decided by a human', ai: 'Decided by AI' },
      revertible: {
        yes: 'revertible',
        partial: 'partly revertible',
        no: 'not revertible',
        unknown: 'unknown',
      },
    },
  },
}
