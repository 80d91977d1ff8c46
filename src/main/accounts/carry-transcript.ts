import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import {
  constants,
  copyFile,
  type FileHandle,
  mkdir,
  open,
  rename,
  rm,
  stat,
  utimes,
} from 'node:fs/promises'
import { dirname, join, relative, resolve } from 'node:path'
import { t } from '../../shared/i18n'
import { type ActionResult, messageOf } from '../../shared/result'
import { isMissing } from '../stores/json-file'
import { transcriptPathOf } from './transcript-path'

interface TranscriptCarry {
  /** The folder the session last ran under. */
  fromDir: string
  /** The folder it goes on under. */
  toDir: string
  cwd: string
  claudeSessionId: string
}

/**
 * Copies a session's conversation to the account it goes on under, where `--resume` looks for it.
 * A session may come back to an account it left, so the longer of two records is the one to keep.
 * Nothing may write to the conversation meanwhile.
 */
export async function carryTranscript(carry: TranscriptCarry): Promise<ActionResult> {
  const { fromDir, toDir, cwd, claudeSessionId } = carry
  if (resolve(fromDir) === resolve(toDir)) return { ok: true }
  const source = transcriptPathOf(fromDir, cwd, claudeSessionId)
  // The folder is named as `claude` named it where the session ran last.
  const target = existsSync(source)
    ? join(toDir, relative(fromDir, source))
    : transcriptPathOf(toDir, cwd, claudeSessionId)
  try {
    await bringOver(source, target)
    return { ok: true }
  } catch (error) {
    console.warn(`Could not copy the conversation ${source}`, error)
    return { ok: false, reason: t.accounts.ai.transcriptCopyFailed(messageOf(error)) }
  }
}

async function bringOver(source: string, target: string): Promise<void> {
  const [ours, theirs] = await Promise.all([modifiedAt(source), modifiedAt(target)])
  // Without a source the copy of an earlier move is all there is.
  if (ours === null && theirs !== null) return
  if (theirs !== null && ours !== null) {
    const order = await compare(source, target)
    if (order === 'same' || order === 'first begins second') return
    if (order === 'differ') {
      const [older, at] = ours > theirs ? [target, theirs] : [source, ours]
      // Whoever misses something can still find it. The name isn't one that `claude` reads.
      await copyWhole(older, `${target}.kept-${Math.floor(at)}`)
      if (older === source) return
    }
  }
  await mkdir(dirname(target), { recursive: true })
  await copyWhole(source, target)
}

async function modifiedAt(path: string): Promise<number | null> {
  const found = await stat(path).catch(error => {
    if (isMissing(error)) return null
    throw error
  })
  return found ? found.mtimeMs : null
}

type Order = 'same' | 'first begins second' | 'second begins first' | 'differ'

const CHUNK = 1 << 20

async function compare(first: string, second: string): Promise<Order> {
  const files: FileHandle[] = []
  try {
    for (const path of [first, second]) files.push(await open(path))
    const [a, b] = files as [FileHandle, FileHandle]
    const [sizeA, sizeB] = [(await a.stat()).size, (await b.stat()).size]
    const common = Math.min(sizeA, sizeB)
    const [bytesA, bytesB] = [Buffer.alloc(CHUNK), Buffer.alloc(CHUNK)]
    for (let at = 0; at < common; at += CHUNK) {
      const length = Math.min(CHUNK, common - at)
      await Promise.all([a.read(bytesA, 0, length, at), b.read(bytesB, 0, length, at)])
      if (bytesA.compare(bytesB, 0, length, 0, length) !== 0) return 'differ'
    }
    if (sizeA === sizeB) return 'same'
    return sizeA < sizeB ? 'first begins second' : 'second begins first'
  } finally {
    await Promise.all(files.map(file => file.close()))
  }
}

/** The copy appears whole or not at all, and is as old as what was copied. */
async function copyWhole(source: string, target: string): Promise<void> {
  const temporary = `${target}.copy-${randomUUID()}`
  try {
    await copyFile(source, temporary, constants.COPYFILE_FICLONE)
    const { atime, mtime } = await stat(source)
    await utimes(temporary, atime, mtime)
    await rename(temporary, target)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}
