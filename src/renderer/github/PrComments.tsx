import { CommentTree } from './CommentTree'
import type { PrTabProps } from './pr-tabs'

export function PrComments({ view, issue, comment, handOver }: PrTabProps) {
  // Opened from an issue, the comment that was pressed is that one's.
  const target = issue === null ? comment : null
  return <CommentTree item={view} target={target} handOver={handOver} />
}
