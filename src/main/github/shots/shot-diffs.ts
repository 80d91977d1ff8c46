import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { setImmediate as otherWork } from 'node:timers/promises'
import type { ShotDifference } from '../../../shared/github/pr-shots'
import { type ShotImage, shotDiff } from '../../../shared/github/shot-diff'
import type { ShotPairFiles } from '../../../shared/github/shot-pairs'
import { readGiven } from '../../stores/given-file'
import { MAX_SHOT_BYTES } from './shot-files'

const KEPT = 200

/** Null for what is no picture. */
export type DecodeImage = (file: Uint8Array) => ShotImage | null

/**
 * Compares pictures, each two of them once: decoding takes far longer than everything else. Contents
 * tell them apart, because the same pictures are copied again and again.
 */
export class ShotDiffs {
  private readonly known = new Map<string, Promise<ShotDifference | null>>()
  private last: Promise<unknown> = Promise.resolve()

  constructor(private readonly decode: DecodeImage) {}

  /** Null when there aren't two pictures, or one of them can't be read. */
  async ofPair(folder: string, { before, after }: ShotPairFiles): Promise<ShotDifference | null> {
    if (before === null || after === null) return null
    try {
      return await this.of(
        await readGiven(join(folder, before), { limit: MAX_SHOT_BYTES }),
        await readGiven(join(folder, after), { limit: MAX_SHOT_BYTES }),
      )
    } catch {
      return null
    }
  }

  of(before: Uint8Array, after: Uint8Array): Promise<ShotDifference | null> {
    const key = createHash('sha1')
      .update(before)
      .update('|')
      .update(after)
      .update('|')
      .digest('hex')
    const known = this.known.get(key)
    if (known) return known
    const compared = this.last.then(() => this.compare(before, after)).catch(() => null)
    this.last = compared
    const [oldest] = this.known.keys()
    if (oldest !== undefined && this.known.size >= KEPT) this.known.delete(oldest)
    this.known.set(key, compared)
    return compared
  }

  /** A large picture holds the application up while it is decoded; others get their turn between. */
  private async compare(before: Uint8Array, after: Uint8Array): Promise<ShotDifference | null> {
    await otherWork()
    const first = this.decode(before)
    if (!first) return null
    await otherWork()
    const second = this.decode(after)
    if (!second) return null
    await otherWork()
    return shotDiff(first, second)
  }
}
