import { fenced } from '../fenced'
import type { Dictionary } from '../ja'

function ruleSection(rule: { name: string; body: string }): string {
  return `### Rule "${rule.name}"\n${rule.body}`
}

export const aiReview: Dictionary['aiReview'] = {
  // The sections refer to each other by the words of their headings: reword both together. The
  // JSON keys and the words of kind and severity are read by code and are the same in every language.
  prompt: {
    head: (max, kinds) =>
      [
        "You are a reviewer who did not write this change and has not seen its author's conversation.",
        'Work only from the material above ("What was asked", the diff and the other sections). Before you report anything, read the files of the working directory (the current directory) with Read, Grep and Glob and make sure it is true.',
        'Look only at "Your lens" below; other reviewers take the other lenses. Leave out style, naming, formatting and generic remarks on test coverage, unless your lens is a rule that asks for them.',
        `Report at most ${max} findings, most serious first. If there are none, return an empty list; do not go looking for something to say.`,
        'Grade each finding: blocking = this PR cannot ship without the fix; nit = worth fixing but fine to ship. When unsure, nit.',
        'Write each body as the author\'s own note on re-reading their change, never addressing the author ("use X here", not "you should use X"). People outside the team read it too: mention neither Vantrel nor this review.',
        'Answer with exactly this one JSON object, without preface or explanation:',
        `{"findings":[{"path":"path from the repository root, or null","line":line number in the changed file (a number, e.g. 42), or null,"kind":"${kinds}","severity":"blocking or nit","body":"what happens, why, and how to fix it (a few sentences in English)"}]}`,
      ].join('\n'),
    lens: {
      correctness: [
        '## Your lens: correctness and edge cases',
        'Find real defects that this change causes: crashes, wrong values, missed cases, races, timing holes.',
        'Read the code around the diff too, and check the edge cases: empty, null, zero items, exactly at a limit, two at once, failing midway, across a restart.',
        'Report only defects for which you can name an input or steps that trigger them.',
      ].join('\n'),
      request: [
        '## Your lens: what was asked, and the spec',
        'Match what was asked, and each item of the agreed spec if there is one, against the diff. Look for what is missing, built differently, or added without being asked for.',
        'In each finding, quote the sentence that the change contradicts.',
      ].join('\n'),
      design: premise =>
        [
          '## Your lens: design',
          'If the working directory holds a CLAUDE.md or docs/adr (design records), read them and check whether this change clearly breaks a written rule (for example: this decision lives in one place, only this entry point is used, this ledger owns that value).',
          `Blocking only for a clear break of a written rule; a better shape or a preference is a nit.${
            premise
              ? ' Also check the change against the "Product premise" above; the kind of such a finding is "premise". Blocking only when the change clearly contradicts the premise (for example: the premise says resources are handled transparently, but the change special-cases one resource); a change that merely does not advance the premise, or could be more general, is a nit.'
              : ''
          }`,
        ].join('\n'),
    },
    rule: (name, body) =>
      [
        `## Your lens: the repository rule "${name}"`,
        "Check only whether this change, and the PR's title and body, break the one rule below. Comment on nothing outside it.",
        'Blocking only for a clear break; a debatable reading, or a better way to follow the rule, is a nit.',
        'If the rule cannot be checked from code or the PR (conversation manners, for example), return an empty list.',
        'The kind of every finding is "rule".',
        '',
        ruleSection({ name, body }),
      ].join('\n'),
    ruleBundle: (rules, max) =>
      [
        `## Your lens: ${rules.length} repository rules (each a separate rule)`,
        `Report at most ${max} findings per rule; many findings on one rule never use up another's share.`,
        "Check this change, and the PR's title and body, against each rule below, one at a time. Comment on nothing outside the rules.",
        'Blocking only for a clear break of that rule; a debatable reading, or a better way to follow it, is a nit.',
        'Report nothing for a rule that cannot be checked from code or the PR (conversation manners, for example).',
        'The kind of every finding is "rule". **Every finding names the rule it was checked against in the key `rule`** (add it to each item of the JSON, for example `"rule":"api"`).',
        '',
        rules.map(ruleSection).join('\n\n'),
      ].join('\n'),
    ruleJudge:
      'Only when the rule itself gives no yardstick ("keep it readable", "write clean code": nothing says what counts as following it), raise nothing as blocking and keep what you notice as a nit. When the rule asks for something concrete (a file, a section, a number, a pair such as "before and after") and it is missing, the rule is clearly broken: that is blocking.',
    kinds: {
      correctness: 'correctness',
      request: 'request',
      design: 'design',
      designOrPremise: 'design or premise',
      rule: 'rule',
    },
    claudeMd: text =>
      `## The repository's CLAUDE.md (kept by Vantrel and read by every session of this repository; read it as written rules)\n${text}`,
    pr: (title, body) => `## This PR\nTitle: ${title}\n\n${body || '(no description)'}`,
    rules: list => `## Rules (what the rule seats checked against)\n${list}`,
    ruleItem: (name, body) => `### ${name}\n${body}`,
    verifyRule:
      '- Check a candidate marked [rule:<name>] against the rule of that name under "Rules" below. It may be blocking only when it clearly breaks that rule. **Never raise the severity of a rule candidate** (a nit never becomes blocking; only lower it or drop it). Lower a candidate to nit when its rule has no yardstick',
    shots: (pairs, reason) =>
      [
        '## Screenshots (the Vantrel flow)',
        "In this repository screenshots live in .vantrel/shots/ of the PR's working directory, as pairs of before-<name>.png and after-<name>.png, and people view them in Vantrel's GitHub Viewer. They appear neither in the PR body nor in the diff. So a rule that asks for screenshots is met when a pair is listed here or, when none was taken, a reason.",
        `- Pairs: ${pairs.length > 0 ? pairs.join(', ') : 'none'}`,
        `- Reason for not taking them (reason.md): ${reason || 'none'}`,
      ].join('\n'),
    touched: list =>
      `## Files this PR changed (all of them; the diff above covers only the files in scope)\n${list}`,
    premise: text => `## Product premise (written by the human about this repository)\n${text}`,
    verify: max =>
      [
        'You are the verifier.',
        'The "Candidates" below are findings that reviewers who did not write this change raised, lens by lens. You have not seen the author\'s conversation either.',
        'For each candidate, read the files of the working directory (the current directory) with Read, Grep and Glob and check whether it is really a problem.',
        '- Drop candidates that are factually wrong, unrelated to this diff, or for which no triggering input or steps can be named',
        '- Of candidates that say the same thing, keep only one',
        '- Grade each kept candidate anew: blocking = this PR cannot ship without the fix; nit = worth fixing but fine to ship. When unsure, nit',
        '- A candidate of kind design or premise may be blocking only when it clearly breaks a written rule or clearly contradicts the premise; a better shape, or something that could be more general, is a nit',
        '- Add no new findings and rewrite no candidate',
        `Keep at most ${max}, most serious first.`,
        'Answer with exactly this one JSON object, without preface or explanation:',
        '{"keep":[{"id":the candidate\'s number (a number),"severity":"blocking or nit"}]}',
      ].join('\n'),
    candidates: lines => `## Candidates\n${lines}`,
    candidate: (n, kind, severity, where, body) => `${n}. [${kind}/${severity}] ${where}: ${body}`,
    nowhere: '(no location)',
    assignment: text => `## What was asked (the manager's assignment)\n${text}`,
    spec: text => `## The agreed spec\n${text}`,
    diff: text => `## Diff (from the base branch)\n${fenced(text, 'diff')}`,
    previous: lines =>
      [
        '## Findings from the previous review and how they were handled',
        'This is a re-review. The findings of the previous review were handled as listed below.',
        '- A resolved finding without a reply has been fixed. If it is not actually fixed, raise it as a new finding',
        '- A finding that was answered with a reason is raised again, with evidence, only if that reason is factually wrong. Otherwise do not bring it back',
        '- Look first at problems introduced by the diff since the previous review (below, if present)',
        '',
        lines,
      ].join('\n'),
    priorThread: (where, resolved, body, replies) =>
      [
        `- [${resolved ? 'resolved' : 'open'}] ${where}: ${body}`,
        ...replies.map(reply => `  - reply: ${reply}`),
      ].join('\n'),
    delta: text => `## Diff since the previously reviewed commit\n${fenced(text, 'diff')}`,
    files: list =>
      `## Changed files (the diff is too large to include; Read the ones you need)\n${list}`,
  },
  // Posted under the user's own name and read by people, customers included: it never says who reviewed.
  body: count =>
    `**Self-review**\n\n${count > 0 ? `${count} thing(s) I want to fix.` : 'Nothing I need to fix.'}`,
  // Found again on GitHub in every language, like ruleSeat: never reword the two.
  legacyHead: '**Vantrel reviewer (AI)**',
  kind: {
    correctness: 'Correctness',
    request: 'Requirements',
    design: 'Design',
    premise: 'Product premise',
    rule: 'Rule',
  },
  ruleSeat: name => `rule ${name}`,
  unplaced: '(About the change as a whole)',
  at: where => `Location: ${where}`,
  report: {
    cycle: (n, blocking, open) =>
      `AI review round ${n}: blocking ${blocking} → left ${open ?? '(could not read)'}`,
    skipped: (n, reason) => `AI review round ${n} did not run (${reason})`,
    limitRetried: at => ` (hit the usage limit; ran it again at ${at})`,
    limitPending: at => ` (hit the usage limit; reported before the re-run at ${at})`,
    limitNotRetried: hours =>
      ` (hit the usage limit; it was not run again because the reset time is unknown or more than ${hours} hours away)`,
    passed: n => `The AI review passed in ${n} round(s) (0 blocking)`,
    exhausted: (max, left) =>
      `The AI review hit the limit of ${max} rounds; ${left} blocking finding(s) remain`,
    missed: lenses => ` (lenses that did not run: ${lenses})`,
  },
  lensSep: ', ',
  lensName: {
    correctness: 'correctness and edge cases',
    request: 'what was asked',
    design: 'design and premise',
  },
  stats: {
    empty: 'No AI review records yet (ai-review-log.json).',
    head: n =>
      `AI reviewer track record (ai-review-log.json; ${n} review(s); outcomes fixed at report / round close)`,
    byLens:
      'By seat (the three lenses and the rule seats; outcomes of blocking findings; fix rate = fixed ÷ known outcomes)',
    byRepo: 'By repository',
    noLens: 'unknown lens',
    row: (label, total, c, rate) =>
      `- ${label}: blocking ${total} → fixed ${c.fixed}, resolved with a reason ${c.reasoned}, left ${c.left}, unknown ${c.unknown} (fix rate ${rate === null ? '—' : `${rate}%`})`,
    noBlocking: '- No blocking findings yet',
    dropped: (candidates, dropped, rate) =>
      `Verifier: dropped ${dropped} of ${candidates} candidate(s) (${rate}%)`,
    truncated: n => ` (plus ${n} kept but cut at the limit)`,
    noCandidates: 'Verifier: no candidates yet',
    emptyReviews: (empty, total) => `Reviews with no findings: ${empty} / ${total}`,
  },
  skip: {
    failed: message => `The reviewer could not answer: ${message}`,
    unreadable: "Could not read the reviewer's answer as JSON",
    allLenses: message => `None of the per-lens reviewers could answer: ${message}`,
    correctnessMissed: message =>
      `The correctness and edge-case lens failed (not counted as a pass): ${message}`,
    verifyFailed: message =>
      `The verifier could not answer (unverified findings are not posted): ${message}`,
    verifyUnreadable:
      "Could not read the verifier's answer as JSON (unverified findings are not posted)",
    noPlace: 'There was no changed file to attach the findings to',
    postFailed: message => `Could not post to the PR: ${message}`,
    noWorktree: 'There is no working directory',
    aborted: 'It was folded midway',
    noId: "GitHub's answer had no id for the PR or the review",
    diffFailed: message => `Could not read the diff: ${message}`,
  },
  notice: {
    skipped: reason => `The AI review did not run (${reason}).`,
    retryAt: at =>
      `The AI review hit the usage limit, so it will run once more at ${at} (the report waits until then).`,
    posted: (pr, count) => `The AI reviewer posted ${count} blocking finding(s) on PR #${pr}.`,
    none: pr => `The AI reviewer found no blocking findings on PR #${pr}.`,
  },
}
