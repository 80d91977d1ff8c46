/** Colours and cursor moves, window titles, and the short escapes, such as `tput sgr0` begins with. */
const ANSI =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: escape sequences begin with one
  /\x1b(?:\[[0-?]*[ -/]*[@-~]|\][^\x07\x1b]*(?:\x07|\x1b\\)|[ -/]*[0-Z\\^-~])/g

/** Raw output as a person saw it at the end: a line redrawn by carriage returns reads as its last state. */
export function terminalText(raw: string): string {
  return raw
    .replaceAll('\r\n', '\n')
    .split('\n')
    .map(line => {
      const states = line.replace(ANSI, '').split('\r')
      return states.findLast(state => state.trim() !== '') ?? ''
    })
    .join('\n')
}
