/** The steps of an instruction, without the empty ones. */
export function numbered(steps: string[]): string[] {
  return steps.filter(Boolean).map((step, at) => `${at + 1}. ${step}`)
}
