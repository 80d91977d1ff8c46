/** What `gh` prints over a GitHub of one's own, without a process. Throws what it refuses. */
export function answerOver(state: object, args: string[]): string
