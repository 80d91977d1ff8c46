export function makeSample(root: string): {
  HOME: string
  PATH: string
  VANTREL_HOME: string
  STANDIN_GITHUB: string
} & Record<string, string | undefined>
