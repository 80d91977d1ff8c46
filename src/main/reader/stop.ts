type StopReason =
  /** The person uses the application. */
  | 'busy'
  /** It stays on another workspace. */
  | 'not-signed-in'
  /** It doesn't run any more. */
  | 'gone'
  /** The screen didn't come, or is too large to be read. */
  | 'timeout'

/** Ends a read in a way that the person can do something about. */
export class Stop extends Error {
  constructor(readonly reason: StopReason) {
    super(reason)
  }
}

/** Nobody waits for the answer any more. */
export class GivenUp extends Error {
  constructor() {
    super('nobody waits for it any more')
  }
}

/** Is this one of the stops after which another way may still lead there? */
export function mayGoAnotherWay(error: unknown): boolean {
  return error instanceof Stop && (error.reason === 'timeout' || error.reason === 'not-signed-in')
}

/** Nothing is cancelled: what comes later is ignored. */
export function within<T>(work: Promise<T>, ms: number): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new NoResponse()), ms)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

export class NoResponse extends Error {
  constructor() {
    super('no response')
  }
}
