/** Null when it takes longer. */
export function inTime<T>(work: Promise<T>, ms: number): Promise<T | null> {
  return new Promise(resolve => {
    const timer = setTimeout(resolve, ms, null)
    void work.then(value => {
      clearTimeout(timer)
      resolve(value)
    })
  })
}
