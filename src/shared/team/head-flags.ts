import { isGithubName, parseGithubLink, repoKeyOf } from '../github/links'

/** What stands at the head of an assignment, and the assignment behind it. */
export interface HeadFlags {
  grill: boolean
  answer: boolean
  /** The words that name what has to be merged first. */
  after: string[]
  /** An `--after` without any. */
  afterEmpty: boolean
  /** `repo`: the one that an address names. */
  pr: { number: number; repo: string | null } | null
  prBad: boolean
  text: string
}

/** Reads the flags of `vantrel spawn` and `vantrel tell`; one inside the text is part of it. */
export function takeSpawnFlags(text: string): HeadFlags {
  const flags: HeadFlags = {
    grill: false,
    answer: false,
    after: [],
    afterEmpty: false,
    pr: null,
    prBad: false,
    text: text.trimStart(),
  }
  const next = () => /^\S*/.exec(flags.text)?.[0] ?? ''
  const take = (word: string) => {
    flags.text = flags.text.slice(word.length).trimStart()
  }
  for (;;) {
    const flag = next()
    if (flag === '--grill') flags.grill = true
    else if (flag === '--answer') flags.answer = true
    else if (flag !== '--after' && flag !== '--pr') return flags
    take(flag)
    const value = next()
    if (flag === '--after') {
      const names = value.startsWith('--') ? [] : value.split(',').filter(Boolean)
      flags.after.push(...names)
      if (names.length > 0) take(value)
      else flags.afterEmpty = true
    } else if (flag === '--pr') {
      const pr = readPr(value)
      if (pr) take(value)
      else flags.prBad = true
      flags.pr = pr ?? flags.pr
    }
  }
}

function readPr(word: string): HeadFlags['pr'] {
  if (/^[1-9]\d*$/.test(word)) return { number: Number(word), repo: null }
  const link = parseGithubLink(word)
  if (link?.kind !== 'pr' || !isGithubName(link.owner) || !isGithubName(link.repo)) return null
  return { number: link.number, repo: repoKeyOf(link) }
}

/** The flag of `vantrel report` that says that the person has to decide. */
export function takePolicy(raw: string): { policy: boolean; text: string } {
  const [, flag, text = ''] = /^(--policy(?=\s|$))?(.*)$/s.exec(raw.trim()) ?? []
  return { policy: flag !== undefined, text: text.trim() }
}
