import type { LetterRole } from '../../session/events'
import type { Dictionary } from '../ja'
import type { Around, VerbPhase } from '../ja/chat'

type Pieces = [before: string, after: string]

/** A call that nothing held reads as done. */
const around =
  (texts: { running: Pieces; done: Pieces; failed: Pieces; later?: Pieces }) =>
  (phase: VerbPhase): Around => {
    const [before, after] = texts[phase] ?? texts.done
    return { before, after }
  }

const LETTER_FROM: Record<LetterRole, Around> = {
  assignment: { before: 'Assignment from the manager ', after: '' },
  report: { before: 'Report from the member ', after: '' },
  answer: { before: 'An answer arrived from ', after: '' },
  human: { before: 'The human instructed the member ', after: ' directly' },
  status: { before: 'The member ', after: ' stopped without reporting' },
  ci: { before: 'The CI of the PR of the member ', after: ' has settled' },
  pr: { before: 'News on the PR reported by the member ', after: '' },
  question: { before: 'A spec question from the member ', after: '' },
  policy: { before: 'A policy question from the member ', after: " (awaiting the human's call)" },
  approval: { before: 'The member ', after: ' summarized the agreed spec (awaiting approval)' },
  host: {
    before: 'How to proceed with the assignment from the manager ',
    after: ' (from Vantrel)',
  },
  overlap: { before: 'The changes of the member ', after: " conflict with another member's" },
  resume: { before: 'Resumed ', after: ' because the usage limit reset (from Vantrel)' },
  ledger: { before: 'Assignment ledger news for ', after: ' (from Vantrel)' },
}

export const chat: Dictionary['chat'] = {
  you: 'Your instruction',
  viaRemote: 'from iPhone',
  longText: {
    more: hidden => `Show more (${hidden} more characters)`,
    less: 'Collapse',
    copy: 'Copy full text',
    copied: 'Copied',
    copyFailed: 'Could not copy',
  },
  toMain: 'To main →',
  find: {
    label: 'Find in the conversation',
    placeholder: 'Find in the conversation',
    count: (at, total) => `${at}/${total}`,
    none: 'No results',
    capped: n => `${n}+`,
    prev: 'Previous match (⇧⏎)',
    next: 'Next match (⏎)',
    close: 'Close (Esc)',
    clipped: 'Inside a collapsed long message',
  },
  tool: {
    read: file => `Read ${file}`,
    edit: file => `Edit ${file}`,
    write: file => `Create ${file}`,
    search: pattern => `Search: ${pattern}`,
  },
  turnAborted: 'This turn ended with an interruption or error',
  team: {
    sessions: phase =>
      ({
        running: 'Looking at the other sessions of this repository',
        done: 'Looked at the other sessions of this repository',
        failed: 'Could not look at the other sessions of this repository',
        later: 'Looked at the other sessions of this repository',
      })[phase],
    show: around({
      running: ['Looking at how ', ' is going'],
      done: ['Looked at how ', ' is going'],
      failed: ['Could not look at how ', ' is going'],
    }),
    ask: around({
      running: ['Asking ', ''],
      done: ['Asked ', ''],
      failed: ['', ' refused the question'],
    }),
    spawn: around({
      running: ['Starting ', ''],
      done: ['Started ', ''],
      failed: ['Could not start ', ''],
      later: ['Will start ', ' once what it waits for is merged'],
    }),
    tell: around({
      running: ['Assigning to ', ''],
      done: ['Assigned to ', ''],
      failed: ['', ' refused the assignment'],
      later: ['Held an assignment for ', ' (handed over when its turn ends)'],
    }),
    remove: around({
      running: ['Moving ', ' to the trash'],
      done: ['Moved ', ' to the trash'],
      failed: ['Could not move ', ' to the trash'],
      later: ['Will move ', ' to the trash when its turn ends'],
    }),
    approve: around({
      running: ['Approving the spec of ', ''],
      done: ['Approved the spec of ', ''],
      failed: ['Could not approve the spec of ', ''],
    }),
    stop: around({
      running: ['Stopping the turn of ', ''],
      done: ['Stopped the turn of ', ''],
      failed: ['Could not stop the turn of ', ''],
    }),
    report: phase =>
      ({
        running: 'Reporting to the manager',
        done: 'Reported to the manager',
        failed: 'The report to the manager was refused',
        later: 'Held the report for the manager (handed over when its turn ends)',
      })[phase],
    open: name => `Open ${name}`,
    letterFrom: role => LETTER_FROM[role],
  },
  handoffTold: brief => `Passed on the handoff: ${brief}`,
  premise: {
    pending:
      'Proposed an addition to the product premise (there is no approval step any more; it was taken into the premise rule by the migration)',
    approved: 'The proposed addition to the product premise was approved',
    rejected: 'The proposed addition to the product premise was rejected',
  },
  instructions: {
    memory: "Added a paragraph to this repository's CLAUDE.md",
    premise: "Added a paragraph to this repository's product premise",
    ruleAdded: name => `Added the rule "${name}" for this repository`,
    ruleReplaced: name => `Rewrote the rule "${name}" for this repository`,
    ruleRemoved: name => `Removed the rule "${name}" for this repository`,
    memorySet: "Replaced this repository's CLAUDE.md",
    memoryCleared: "Emptied this repository's CLAUDE.md",
    premiseSet: "Wrote this repository's product premise (rule premise)",
    premiseRemoved: "Removed this repository's product premise (rule premise)",
    ruleReview: (name, review) =>
      `Set the rule "${name}" to ${review ? 'be' : 'not be'} checked in the AI review`,
    restored: rev => `Restored this repository's CLAUDE.md and rules to version ${rev}`,
    always: 'Always read',
    paths: globs => `Applies only when files matching ${globs} are read`,
    open: 'Open in settings',
  },
  shell: {
    run: 'Run command',
    chip: '! shell',
    leave: 'Leave shell mode',
    noAttach:
      'Attachments are not available in shell mode (⌫ at the start goes back to instructions)',
    placeholder:
      'Command to run in the worktree (⌘⏎ to run · ⌫ at the start goes back to instructions)',
    exitCode: code => (code === null ? 'Ended by a signal' : `Exit code ${code}`),
    truncated: 'Output was long, so only the end was kept',
    timedOut: sec => `Stopped after ${sec}s`,
    killed: 'Stopped because the session was closed',
    noOutput: '(no output)',
    pending: 'Will be passed to claude with your next instruction',
  },
  activity: {
    starting: 'Preparing the session',
    thinking: 'Thinking',
    compacting: 'Compacting the conversation',
    rate_limited: 'Hit the usage limit',
    setup: 'Setting up',
    routing: 'Autopilot: picking skills',
  },
  background: label => `In background: ${label}`,
  setupStep: (index, total, target) => `Setup ${index}/${total} · ${target}`,
  task: 'Task',
  cancelling: 'Interrupting',
  stalled: 'No response is arriving',
  cancelWait: 'Waiting to interrupt',
  cancel: 'Interrupt',
  chipLimit: n => `Up to ${n} skills (anything after that is not expanded)`,
  solo: name => `/${name} only works on its own (expansion stops here)`,
  slashMenu: 'Commands',
  slashFoot: n => `${n} · ↑↓ select · ⏎ or Tab confirm · esc close`,
  argMenu: 'Command values',
  argFoot: n => `${n} · ↑↓ select · ⏎ confirm · esc close`,
  argCurrent: 'current',
  images: n => (n === 1 ? '1 image' : `${n} images`),
  files: n => (n === 1 ? '1 file' : `${n} files`),
  preview: name => `View ${name} larger`,
  detach: name => `Remove ${name}`,
  detachShort: 'Remove',
  pasteNoEntity:
    'Can’t paste: it has no location and isn’t an image. Save it to a file first, then paste',
  pasteCopyFailed: 'Can’t paste: the copy could not be written',
  removeChip: name => `Remove /${name}`,
  busy: 'Waiting for the response to finish…',
  pendingPlaceholder: 'Add to pending (⌘⏎ adds · nothing is sent)',
  chipPlaceholder: hint => `${hint} (⌘⏎ to send)`,
  chipDefault: 'Continue with an instruction',
  placeholder: 'Type an instruction (⌘⏎ to send · / for commands · ! for shell)',
  attach: 'Attach a file',
  addPending: 'Add to pending',
  send: 'Send',
  ciWaiting: pr => `Waiting for CI on PR #${pr}`,
  ciNotify: 'You’ll be notified when it finishes',
  ciNoNames: 'no check names available',
  ciRed: (pr, names) => `CI failed on PR #${pr} (${names})`,
  permission: {
    resolved: {
      allow: 'Allowed',
      deny: 'Denied',
      stale: 'Ended without a response',
      cancelled: 'claude withdrew this request (no response needed)',
    },
    asking: 'Asking whether it may run',
    asked: 'Asked whether it may run',
    allow: 'Allow',
    deny: 'Deny',
    reason: 'Reason for denying (optional, passed to the AI)',
  },
  question: {
    resolved: {
      allow: 'Answered',
      deny: 'Not answered',
      stale: 'Ended without an answer',
      cancelled: 'claude withdrew this question (no answer needed)',
    },
    waiting: 'Waiting for your answer',
    answered: 'Answered the question',
    free: 'None of these (write freely / ⌘Enter to answer)',
    submit: 'Answer with this',
    brief: {
      none: 'Explain this',
      making: 'Writing the explainer…',
      ready: 'Read the explainer',
      failed: 'Write the explainer again',
    },
  },
  brief: {
    title: 'Question explainer',
    close: 'Close',
    stage: {
      starting: 'Getting ready',
      reading: 'Reading the materials',
      thinking: 'Thinking',
      writing: 'Writing the explainer',
    },
    history: 'How we got here',
    terms: 'Words',
    pros: 'Pros',
    cons: 'Cons',
    fit: 'Suits: ',
    reason: 'Why recommended: ',
    recommended: 'Recommended',
    reversible: 'Can be changed later',
    irreversible: 'Hard to change later',
    ask: 'Ask what you do not understand (⌘Enter to send)',
    send: 'Ask',
    answer: 'Answer',
    answering: 'Answering',
    failed: reason => `Could not write the explainer${reason && ` (${reason})`}`,
    exited: (code, stderr) =>
      `The explainer's claude exited (exit ${code ?? '-'}${stderr && `: ${stderr}`})`,
    retry: 'Write the explainer again',
    startFailed: 'Could not start the question explainer (the conversation log could not be read)',
  },
}
