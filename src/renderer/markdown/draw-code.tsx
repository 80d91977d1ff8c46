import { markUnseenInCode } from '../../shared/outside-text'
import './code.css'
import type { ReactNode } from 'react'
import { toTokens } from './code-tokens'

/** Code in its colours. After `limit` tokens, each of which is an element, the rest stays plain. */
export function drawCode(lang: string, code: string, limit: number): ReactNode[] {
  return toTokens(lang, markUnseenInCode(code), limit).map(({ kind, text }, at) =>
    kind === 'plain' ? (
      text
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a token has no identity but its place
      <span key={at} className={`code-${kind}`}>
        {text}
      </span>
    ),
  )
}
