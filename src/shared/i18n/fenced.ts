/**
 * A Markdown code block that its content cannot close: the fence is one backquote longer than
 * the longest run inside, at least three.
 */
export function fenced(text: string, language = ''): string {
  const runs = text.match(/`+/g) ?? []
  const longest = runs.reduce((most, run) => Math.max(most, run.length), 2)
  const fence = '`'.repeat(longest + 1)
  return `${fence}${language}\n${text}\n${fence}`
}
