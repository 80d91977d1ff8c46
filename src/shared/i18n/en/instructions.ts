import type { Dictionary } from '../ja'

// The names in angle brackets are literal: claude fills them in.
const USAGE = `Usage (write only when the human clearly asks):
  vantrel rule list                              the rules of this repository (name and paths)
  vantrel rule show <name>                       one rule
  vantrel rule set <name> [--paths "<glob>"]...  write a rule (body on stdin; the same name is replaced)
      [--no-review | --review]                   do not check / check this rule in the AI review (unchanged when omitted)
  vantrel rule rm <name>                         remove a rule
  vantrel rule review <name> on|off              switch checking in the AI review (without resending the body)
  vantrel memory show                            the CLAUDE.md of this repository
  vantrel memory add                             append a paragraph to CLAUDE.md (body on stdin)
  vantrel memory set                             replace the whole CLAUDE.md (body on stdin)
  vantrel memory clear                           empty CLAUDE.md
  vantrel instructions history [count]           the history of changes (version, time, what was done)
  vantrel instructions show <version>            what changed in that version (diff)
  vantrel instructions restore <version>         restore CLAUDE.md and the rules together to that version
The product premise is the rule premise, which is always read (vantrel rule show premise / rule set premise).`

function reviewChoice(review: boolean): string {
  return review ? 'be' : 'not be'
}

export const instructions: Dictionary['instructions'] = {
  premise: 'Product premise',
  premiseNote: 'Always read, and the design lens and verifier of the AI review check against it',
  premiseHeading:
    '# Product premise\n\nThis is the product premise of this repository. Do not choose specs or implementations that contradict it.',
  claudeMd: 'CLAUDE.md',
  rules: 'Rules',
  map: {
    label: 'How the two differ',
    claudeMd: {
      what: 'How to work. Promises for every task',
      when: 'Always read. Not checked by the AI review',
    },
    rules: {
      what: 'Decisions. Can be scoped to some files',
      when: 'Read only when a file in paths is read (always, without paths). Checked by the AI review',
    },
    how: 'Ask Claude in a conversation to change them ("keep this as a rule", "remove this line from CLAUDE.md", "tidy up the instructions", "undo that change"). Claude never writes on its own, and every change is kept in the history below',
  },
  count: n => `${n}`,
  chars: n => `${n.toLocaleString('en-US')} chars`,
  noClaudeMd: "Vantrel's own CLAUDE.md is still empty",
  noRules: 'No rules yet',
  alwaysRead: 'always read',
  noReview: 'not checked in review',
  history: 'History',
  historyNote:
    'One entry per change. Click to read the diff. To go back, ask in a conversation: "restore <version>"',
  noHistory: 'No history yet',
  diffFailed: 'Could not read the diff',
  alsoApplies:
    "Besides these, the repository's own CLAUDE.md and .claude/rules and your personal ~/.claude settings also apply",
  noOrigin:
    'This repository has no readable origin (GitHub owner/repo), so CLAUDE.md and the rules cannot apply',
  blocked: box =>
    `${box} has a hand-placed CLAUDE.md or .claude/rules, so they are not applied to this workspace (they apply from the next start once it is cleared)`,
  log: {
    baseline: 'Started keeping history',
    premiseMoved: 'Moved the product premise into the premise rule',
    proposalsImported: n => `Took ${n} pending premise proposal(s) into the premise rule`,
    organized: 'Tidied up automatically during the migration',
    memoryAdded: 'Appended to CLAUDE.md',
    memorySet: 'Replaced CLAUDE.md',
    memoryCleared: 'Emptied CLAUDE.md',
    ruleAdded: name => `Added the rule "${name}"`,
    ruleReplaced: name => `Replaced the rule "${name}"`,
    ruleRemoved: name => `Removed the rule "${name}"`,
    ruleReview: (name, review) =>
      `Set the rule "${name}" to ${reviewChoice(review)} checked in the AI review`,
    restored: rev => `Restored the state of version ${rev}`,
  },
  outside: 'Changes made outside',
  organizeFailed: (key, reason) =>
    `Could not tidy up CLAUDE.md and the rules of ${key} automatically, so they were left as they are (${reason}). Ask "tidy up the instructions" in a conversation to do it`,
  organizeStateFailed: reason =>
    `Stopped tidying up the instructions because their record could not be written (${reason}). Ask "tidy up the instructions" in a conversation to do it`,
  organizeCrashed: reason =>
    `Tidying up the instructions failed partway (${reason}). Ask "tidy up the instructions" in a conversation to do it`,
  organizeRaced: 'They were changed while tidying up',
  organizeBad: {
    noJson: 'No JSON',
    badJson: 'Could not read the JSON',
    shape: 'The JSON has the wrong shape',
    badName: name => `Unusable rule name: ${name}`,
    premise: 'It tried to rewrite the premise rule',
    duplicate: name => `Duplicate rule name: ${name}`,
    emptyBody: name => `The body of rule ${name} is empty`,
    empty: 'The result was empty',
  },
  upgradeFailed: (key, reason) =>
    `Could not move the product premise of ${key} into the premise rule (${reason}). It will retry at the next start`,
  badName: name =>
    `The rule name "${name}" cannot be used (lowercase letters, digits and hyphens only)`,
  reservedName: name => `"${name}" is a name Vantrel uses, so it cannot be a rule name`,
  premiseNoPaths: 'The premise rule is always read, so it cannot have paths',
  premiseNoReview:
    'The premise rule is always read by the design lens and verifier of the AI review, so it cannot be switched',
  saveFailed: reason => `Could not write CLAUDE.md and the rules (${reason})`,
  syncFailed: (box, reason) =>
    `Could not copy CLAUDE.md and the rules to ${box} (${reason}). The session starts anyway`,
  migrateFailed: (key, reason) =>
    `Could not move the team rules of ${key} into CLAUDE.md (${reason}). It will retry at the next start`,
  cmd: {
    usage: USAGE,
    unknown: (verb, sub) => `There is no usage vantrel ${verb} ${sub}.`,
    noName: 'Pass the rule name (see vantrel rule list).',
    noRule: name => `There is no rule "${name}" (see vantrel rule list).`,
    emptyStdin: 'The body is empty. Pass it on stdin (e.g. echo "…" | vantrel rule set <name>).',
    reviewArg: 'Pass on or off (e.g. vantrel rule review api off).',
    listEmpty: "Vantrel's instructions for this repository have no rules yet.",
    listRow: (name, paths, skipReview = false, premise = false) => {
      const scope = paths.length === 0 ? '(always read)' : paths.join(' ')
      const review = skipReview ? '  (not checked in review)' : ''
      return `  ${name}  ${premise ? '(product premise, always read)' : scope}${review}`
    },
    memoryEmpty: "The CLAUDE.md in Vantrel's instructions for this repository is still empty.",
    ruleSaved: (name, paths) =>
      paths.length === 0
        ? `Saved the rule "${name}" to Vantrel's instructions. It is always read, so it applies from the next session (follow what you just wrote in this session).`
        : `Saved the rule "${name}" (paths: ${paths.join(' ')}) to Vantrel's instructions. It applies in this session too, from the next time you read a matching file.`,
    premiseSaved:
      "Saved the product premise (rule premise) to Vantrel's instructions. It applies from the next session (follow what you just wrote in this session).",
    ruleRemoved: name => `Removed the rule "${name}" from Vantrel's instructions.`,
    reviewSet: (name, review) =>
      `Set the rule "${name}" in Vantrel's instructions to ${reviewChoice(review)} checked in the AI review.`,
    memoryAdded:
      "Appended to the CLAUDE.md in Vantrel's instructions. It applies from the next session (follow what you just wrote in this session).",
    memorySet:
      "Replaced the CLAUDE.md in Vantrel's instructions. It applies from the next session (follow what you just wrote in this session).",
    memoryCleared: "Emptied the CLAUDE.md in Vantrel's instructions.",
    historyEmpty: "Vantrel's instructions have no history yet.",
    historyRow: e => `  ${e.rev}  ${new Date(e.at).toLocaleString('en-US')}  ${e.message}`,
    noRev: 'Pass a version (see vantrel instructions history).',
    unknownRev: rev => `There is no version "${rev}" (see vantrel instructions history).`,
    emptyDiff: 'Nothing changed in this version.',
    restored: rev =>
      `Restored Vantrel's instructions to version ${rev} (the restore is itself an entry in the history and can be undone). It applies from the next session.`,
    restoreSame: rev => `The current content is the same as version ${rev}, so nothing changed.`,
  },
}
