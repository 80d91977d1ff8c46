import { join } from 'node:path'
import type { Partly } from '../../../shared/brief'
import type { GithubRef } from '../../../shared/github/github-view'
import { isGithubRef } from '../../../shared/github/links'
import type { PrBrief } from '../../../shared/github/pr-brief'
import { readPrBrief } from '../../../shared/github/read-pr-brief'
import { asRecord, asText } from '../../../shared/read'
import { JsonFile } from '../../stores/json-file'

export interface PrBriefRecord {
  /** The commit it was written for. */
  headOid: string
  source: 'session' | 'pr'
  brief: Partly<PrBrief>
  model: string
  createdAt: string
}

/** One file a pull request, which outlives the session that made it. */
export class PrBriefStore {
  private readonly files = new Map<string, JsonFile>()

  constructor(private readonly stateDir: string) {}

  /** Null without a whole record. */
  async read(ref: GithubRef): Promise<PrBriefRecord | null> {
    const found = await this.fileOf(ref)?.read()
    if (found?.kind !== 'read') return null
    const { headOid, source, brief, model, createdAt } = asRecord(found.value)
    if (typeof headOid !== 'string' || typeof brief !== 'object' || brief === null) return null
    if (source !== 'session' && source !== 'pr') return null
    const written = { model: asText(model), createdAt: asText(createdAt) }
    return { headOid, source, brief: readPrBrief(brief), ...written }
  }

  /** One write after another: an older page never replaces a newer one. */
  write(ref: GithubRef, record: PrBriefRecord): void {
    const file = this.fileOf(ref)
    file?.write(record).catch(error => console.warn(`Could not save ${file.path}`, error))
  }

  /** Null for what names no pull request: the names become a path. */
  private fileOf(ref: GithubRef): JsonFile | null {
    if (!isGithubRef(ref)) return null
    const names = [ref.owner, ref.repo, `${ref.number}.json`].map(name => name.toLowerCase())
    const path = join(this.stateDir, 'pr-briefs', ...names)
    const file = this.files.get(path) ?? new JsonFile(path)
    this.files.set(path, file)
    return file
  }
}
