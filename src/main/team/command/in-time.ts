/** Null when it takes longer. */
export function inTime<T>(work: Promise<T>, ms: number): Promise<T | null> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, ms, null)
    work.finally(() => clearTimeout(timer)).then(resolve, reject)
  })
}
