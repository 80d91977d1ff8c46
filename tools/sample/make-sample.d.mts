export function makeSample(
  root: string,
  options?: { checksMs?: number },
): {
  HOME: string
  PATH: string
  VANTREL_HOME: string
  STANDIN_GITHUB: string
} & Record<string, string | undefined>
