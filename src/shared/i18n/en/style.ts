import type { Dictionary } from '../ja'

const HEADINGS = { main: 'Main', alt: 'Alternative' }

export const style: Dictionary['style'] = {
  initial: [
    '# Writing style',
    '',
    "- Be brief: no longer than the other person's latest message, and 3 to 4 sentences at most. Even in reply to a short message, up to 40 characters is fine",
    '- Keep all content. Cut preamble, repetition and reassurance instead',
    '- Sound natural. Avoid machine boilerplate (stacked pleasantries, bullet lists for everything, excessive thanks)',
    '- Write so that the reader gets it in one pass. Conclusion first',
    '- Match the formality to the reader: lighter with close colleagues, more polite with clients and seniors. Never longer for the sake of politeness',
    '',
    '## Personality and tone',
    '',
    '(Nothing here yet. This part is yours to write)',
  ].join('\n'),
  command: {
    shown: (path, custom) =>
      custom
        ? `Vantrel's writing style note (${path}):`
        : `Vantrel's writing style note (not edited yet, so this is Vantrel's starting note; once written it lives at ${path}):`,
    written: path =>
      `Rewrote Vantrel's writing style note (${path}). It applies from the next reply draft, in sessions of every repository.`,
    emptyBody:
      "The body is empty. Pass the full revised text on standard input (e.g. vantrel style set <<'EOF' … EOF). To go back to the starting note, the person deletes the file.",
    unknownSub: sub =>
      `vantrel style ${sub} is not a known usage. Use show, or set (body on standard input).`,
    writeFailed: reason => `Could not write Vantrel's writing style note: ${reason}`,
  },
  page: {
    builtin: "Not edited yet. Vantrel's starting note is in effect.",
    custom: 'The note you wrote is in effect.',
    howTo:
      'To change it, ask in a session, e.g. "add to the writing style note: keep endings light, no emoji". Add your personality and tone the same way. You can also edit the file below directly (deleting it returns to the starting note).',
    path: path => `Location: ${path}`,
    loading: 'Loading',
    unreadable: 'Could not read the writing style note. Open the settings again.',
  },
  compose: {
    // Sessions write these words themselves, and they are read back in every language: never
    // reword labels or headings. The material is written in the order of the labels.
    labels: {
      to: 'To',
      want: 'Message',
      facts: 'Facts',
      latest: 'Their latest message',
      note: "Human's note",
    },
    headings: HEADINGS,
    prompt: m =>
      [
        'You write drafts that someone sends to other people in their own name. You know nothing of the conversation or the work. Write only from the material and the writing style note below.',
        '',
        '# Writing style note (always follow it)',
        m.style,
        '',
        '# Output (always keep to it)',
        m.reply
          ? '- First line: one line saying what the reply answers'
          : '- First line: one line saying what the message is about (not a reply; a message you start)',
        '- Then a "**Main**" heading line, directly followed by a code block with the main draft. Then an "**Alternative**" heading line, directly followed by a code block with one draft that changes the wording or the stance. Write nothing besides these three',
        '- A draft that holds a code block itself stands between fences of four backquotes',
        m.reply
          ? '- Each draft no longer than their latest message (even in reply to a short message, up to 40 characters is fine), four sentences at most. No bullet lists'
          : '- Each draft four sentences at most. No bullet lists',
        '- Keep all content and cut with wording. When there is a lot to check, ask it all at once or pick one point',
        '- Never invent facts or decisions that only the person knows (dates, yes or no); leave a gap such as "[date here]". Never write outcomes or progress that are not in the material ("it is fixed") as if they had happened',
        '- Use "Human\'s note" as direction for the content',
        '',
        '# Material',
        m.material,
      ].join('\n'),
    retry: (draft, issues) =>
      [
        'The draft went over the rules when counted:',
        issues,
        '',
        'Rewrite it in the same shape (one line, **Main**, **Alternative**), cutting with wording without dropping content. The previous draft:',
        '',
        draft,
      ].join('\n'),
    which: HEADINGS,
    issue: {
      shape:
        '- The shape is broken (one line, a "Main" heading and code block, an "Alternative" heading and code block)',
      sentences: (which, n) => `- ${which} has ${n} sentences (four at most)`,
      bullets: which => `- ${which} uses a bullet list`,
      length: (which, chars, limit) =>
        `- ${which} is ${chars} characters (${limit} at most: no longer than their latest message; even in reply to a short message, up to 40 is fine)`,
    },
    command: {
      header:
        '(From Vantrel) Drafts written to the writing style note, with length and shape counted. Put the three parts below (one line, Main, Alternative) in your reply as they are, without editing.',
      remaining: issues =>
        `(From Vantrel) Left over after the rewrite (output as is and tell the human in one line):\n${issues}`,
      empty:
        'The material is empty. Pass it on standard input under a "# Message" or "# Their latest message" heading (e.g. vantrel compose <<\'EOF\' … EOF).',
      noTarget:
        'There is neither a "Message" nor "Their latest message", so there is nothing to answer or say. Ask the human what they want to send.',
      notAllowed:
        'vantrel compose works only from sessions the human talks to directly (normal sessions and team managers).',
      failed: reason =>
        `Vantrel's writer could not write the drafts: ${reason}. Read vantrel style show and write them yourself as before.`,
    },
    recheck: issues =>
      [
        '(From Vantrel) The drafts in your reply went over the rules when counted:',
        issues,
        'Write them again in the same shape (one line, **Main**, **Alternative**), cutting with wording without dropping content (add no other explanation).',
      ].join('\n'),
  },
}
