export function isDenied(
  flags: Record<string, string | true>,
  tool: string,
  input: unknown,
): boolean
