export function readShared(file: string): unknown
export function changeShared<T, V = Record<string, unknown>>(
  file: string,
  change: (value: V) => T,
): T
