import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { ReplyStyle } from '../../shared/style/reply-style'
import type { CommandReply } from '../../shared/team/command-reply'
import { isMissing } from '../stores/json-file'
import { replaceFile } from '../stores/linked-file'

const STYLE_FILE = 'reply-style.md'

/**
 * The note that says how texts in the person's name are written. The file is theirs to edit or
 * delete at any time, so it is read anew at each question.
 */
export class StyleBook {
  constructor(private readonly stateDir: string) {}

  /** Never fails. */
  async read(): Promise<ReplyStyle> {
    const path = join(this.stateDir, STYLE_FILE)
    const text = (await readFile(path, 'utf8').catch(() => '')).trim()
    return { text: text || t.style.initial, path, custom: text !== '' }
  }

  /** `vantrel style show|set`. Never fails. */
  async command(sub: string, body: string): Promise<CommandReply> {
    const texts = t.style.command
    if (sub === '' || sub === 'show') {
      const { text, path, custom } = await this.read()
      return { ok: true, text: `${texts.shown(path, custom)}\n\n${text}` }
    }
    if (sub !== 'set') return { ok: false, text: texts.unknownSub(sub) }
    const text = body.trim()
    if (text === '') return { ok: false, text: texts.emptyBody }
    const path = join(this.stateDir, STYLE_FILE)
    try {
      // There is no older note to go back to: one that can't be read now isn't written over.
      await readFile(path).catch(error => {
        if (!isMissing(error)) throw error
      })
      replaceFile(path, `${text}\n`)
    } catch (error) {
      return { ok: false, text: texts.writeFailed(messageOf(error)) }
    }
    return { ok: true, text: texts.written(path) }
  }
}
