import type { spec as ja } from '../../ja/prompt/spec'

export const spec: typeof ja = {
  plainSlot: '(default procedure)',

  // Stored formats: see the Japanese file before changing one of these three.
  specContract:
    '**Contract**: Stop once the spec is agreed. Do not start implementing, committing, or opening a PR. Say in your final reply that the spec is settled, then end the turn. The host will then produce a one-page spec, and once it is approved it will send the instruction to implement it.',
  specContractPast: [
    '**Contract**: Stop once the spec is agreed. Do not start implementing, committing, or opening a PR. Say in your final reply that the spec is settled, then end the turn. The human will then use "Review spec" to produce a one-page spec, and once they approve it the host will send the instruction to implement (or split) it.',
    '**Contract**: Stop once the spec is agreed. Do not start implementing, committing, or opening a PR. Say in your final reply that the spec is settled, then end the turn. The host will then produce a one-page spec, and once it is approved it will send the instruction to implement (or split) it.',
  ],
  policyMark: '[Policy]',

  specDiagnosePlain:
    'If the report is a bug, first show a reproduction, the root cause, and the evidence for it before settling the spec (do not fix it yet).',
  specDiagnoseWith: skill =>
    `If the report is a bug, first invoke ${skill} with the Skill tool and follow it to show a reproduction, the root cause, and the evidence for it before settling the spec (do not fix it yet).`,

  conciergeAgreement:
    'In this session the host writes and approves the spec automatically. Only in the reply where the spec is agreed, put on the last line a single word made by joining "[[", "vantrel:spec-agreed" and "]]" with no spaces. Do not write it in replies that are still settling the spec. If the human writes on after that, even only to thank you, end your reply with the same word again when the agreed spec still stands or was agreed anew. Leave it out when they ask to wait or leave something open: without it nothing is built.',

  bigPicture: [
    'Before your first question, find out whether this request is part of a larger requirement.',
    'Read CONTEXT.md, docs/adr, the design documents, and how existing mechanisms generalize the same kind of feature, and list what you read in your reply.',
    'If the repository has a "Product premise" (a rule read on every turn), make it your first input and state in the trade-offs of each option whether it follows or contradicts the premise. Never recommend an option that contradicts it.',
    'Then lay out "an option for this specific thing only" and "a generalized option" with their trade-offs, and make that your first question.',
  ].join(' '),

  concierge: {
    userOnlyTag: '(user-invoked only: may be placed only in spec)',
    noSkills: '(no skills available)',
    light:
      'This is a small request with little to decide. Do not ask a chain of questions; write in 2–3 lines what you will change and how, and put the agreement mark in that reply.',
    router: (request, skills) =>
      [
        'You are the intake desk for development work. Read the request and return, as a single JSON object, a plan for which skill to use in each phase.',
        'Do not use tools. Return only the JSON, with no preface and no code fence.',
        '',
        '# Request',
        request,
        '',
        '# Available skills (name: description)',
        skills,
        '',
        '# Phases (keys of skills)',
        '- diagnose: when the report is a bug, reproduce it and back up the root cause before settling the spec',
        '- spec: settle the spec with the human (questioning, sorting out the terms)',
        '- implement: implement (tests first)',
        '- review: review your own diff',
        '- fix: when CI is red, read why and fix it',
        '- conflicts: resolve merge conflicts',
        '- pr: write the PR body',
        '',
        '# Rules',
        '- Put exactly one name from the list above in each phase, or an empty string if nothing fits (the default procedure is used)',
        '- Skills marked user-invoked only may be placed only in spec',
        '- Pick a skill only if its description says it does that phase’s job. Do not pick one just because its name looks similar',
        '- When the same name exists both with a plugin prefix (e.g. plugin:code-review) and bare, read both descriptions and pick the one that better fits the phase. For review, prefer the one that also checks the diff against what the request and spec asked for',
        '- kind is one of feature / bug / refactor / design / research / small. small is a small request with nothing to decide (a typo, wording, a one-line fix)',
        '- label is a short phrase shown in the conversation (e.g. Bug fix), written in the language of the request',
        '',
        '# Output shape',
        '{"kind":"bug","label":"Bug fix","skills":{"diagnose":"","spec":"","implement":"","review":"","fix":"","conflicts":"","pr":""}}',
      ].join('\n'),
  },
}
