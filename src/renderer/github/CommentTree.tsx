import './comments.css'
import { useEffect, useRef, useState } from 'react'
import type { PrView, ViewerComment } from '../../shared/github/github-view'
import { placeOf } from '../../shared/github/todo'
import { t } from '../../shared/i18n'
import { useProgressiveParts } from '../progressive/use-progressive-parts'
import { CommentItem } from './CommentItem'
import { CHARS_FIRST, sizeOf } from './Prose'
import type { HandOver } from './use-hand-over'

type Commented = Pick<PrView, 'owner' | 'repo' | 'number' | 'comments' | 'truncated'>

interface CommentTreeProps {
  item: Commented
  /** The comment whose link was pressed. */
  target: string | null
  handOver: HandOver | null
}

/** What was said about a pull request or an issue, in one line of time. */
export function CommentTree({ item, target, handOver }: CommentTreeProps) {
  const tree = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (target === null) return
    const comment = tree.current?.querySelector(`[data-gh-comment="${CSS.escape(target)}"]`)
    comment?.scrollIntoView({ block: 'start' })
  }, [target])

  const { comments, truncated } = item
  // The way to the comment that was pressed leads through those before it.
  const drawn = Math.max(
    useProgressiveParts(comments.map(sizeOf), CHARS_FIRST),
    comments.findIndex(comment => isIn(comment, target)) + 1,
  )
  if (comments.length === 0) return <p className="note">{t.github.noComments}</p>
  return (
    <div className="github-comments" ref={tree} data-github="comments">
      {comments.slice(0, drawn).map((comment, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are only added, and GitHub may give no ids
        <Thread key={at} comment={comment} item={item} target={target} handOver={handOver} />
      ))}
      {truncated && <p className="note">{t.github.truncated}</p>}
    </div>
  )
}

function isIn({ id, replies }: ViewerComment, target: string | null): boolean {
  return id === target || replies.some(reply => reply.id === target)
}

interface ThreadProps extends CommentTreeProps {
  comment: ViewerComment
}

function Thread({ comment, item, target, handOver }: ThreadProps) {
  const { replies, agent, resolved, author, body } = comment
  const [open, setOpen] = useState(() => replies.some(({ id }) => id === target))
  const { hideReplies, handOver: send, handOverText } = t.github
  return (
    <section className={agent ? 'github-thread' : 'github-thread human'}>
      <div className={resolved ? 'settled' : undefined}>
        <CommentItem comment={comment} targeted={comment.id === target} of={item} />
      </div>
      {handOver && body.trim() !== '' && (
        <button
          type="button"
          className="link github-hand"
          data-github="hand"
          onClick={() => handOver(handOverText(`#${item.number}`, author, placeOf(comment), body))}
        >
          {send}
        </button>
      )}
      {replies.length > 0 && (
        <button
          type="button"
          className="link"
          aria-expanded={open}
          data-github="replies"
          onClick={() => setOpen(!open)}
        >
          {open ? hideReplies : t.github.replies(replies.length)}
        </button>
      )}
      {open && (
        <div className="github-replies">
          {replies.map((reply, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above
            <CommentItem key={at} comment={reply} targeted={reply.id === target} of={item} />
          ))}
        </div>
      )}
    </section>
  )
}
