/** With these the application begins when it speaks to a session, in either language. */
const SPEAKER_MARKS = ['(From Vantrel)', '（Vantrel より）']
const FENCE = '---'
const LINE_BREAK = /\r\n|[\n\r\v\f\u0085\u2028\u2029]/

/**
 * Other people's words between two lines `---`, as sessions read them. A line that would end them, or
 * speak as the application, gets a blank in front.
 */
export function quotedLines(text: string): string {
  return text
    .split(LINE_BREAK)
    .map(line => (speaksAsUs(line) ? ` ${line}` : line))
    .join('\n')
}

/** For names and titles, which have to stay on the line that they stand in. */
export function onOneLine(text: string): string {
  return text.split(LINE_BREAK).join(' ')
}

function speaksAsUs(line: string): boolean {
  return line.trimEnd() === FENCE || SPEAKER_MARKS.some(mark => line.startsWith(mark))
}
