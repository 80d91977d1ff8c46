import { t } from '../../shared/i18n'
import type { ReplyStyle } from '../../shared/style/reply-style'
import { Markdown } from '../markdown/Markdown'
import { Spinner } from '../motion/marks'
import { useAnswer } from './instructions/use-answer'

/** How texts in the person's name are written. It is changed in a session, or in its file. */
export function ReplyStylePage() {
  const note = useAnswer(() => window.quorl.getReplyStyle())
  const { loading, unreadable } = t.style.page
  if (note.kind === 'waiting') {
    return (
      <p className="muted" role="status">
        <Spinner /> {loading}
      </p>
    )
  }
  if (note.kind === 'failed') {
    return (
      <p className="failure" role="alert" data-reply-style="unreadable">
        {unreadable}
      </p>
    )
  }
  return <Note note={note.value} />
}

function Note({ note: { text, path, custom } }: { note: ReplyStyle }) {
  const texts = t.style.page
  return (
    <div className="style-page" data-reply-style={custom ? 'custom' : 'builtin'}>
      <p className="note" data-reply-style-how>
        {custom ? texts.custom : texts.builtin} {texts.howTo}
      </p>
      <div className="style-note" data-reply-style-text>
        <Markdown text={text} compact />
      </div>
      <p className="note mono clip" title={path} data-reply-style-path>
        {texts.path(path)}
      </p>
    </div>
  )
}
