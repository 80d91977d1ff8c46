import type { BriefThread as Thread } from '../../shared/brief'
import { t } from '../../shared/i18n'
import { Markdown } from '../markdown/Markdown'
import { BriefGhost } from './BriefGhost'
import { BriefStage } from './BriefStage'

/** No character of the answer has come yet. */
export function isWaiting({ answering, turns }: Thread): boolean {
  return answering && turns.at(-1)?.role === 'user'
}

/** What the user asked about one question, and what came back. */
export function BriefThread({ thread }: { thread: Thread }) {
  const { turns, answering } = thread
  return (
    <>
      {turns.map(({ role, text }, at) =>
        role === 'user' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: turns are only added
          <div key={at} className="brief-asked" data-brief-turn="user">
            <Markdown text={text} />
          </div>
        ) : (
          <BriefAnswer
            // biome-ignore lint/suspicious/noArrayIndexKey: turns are only added
            key={at}
            text={text}
            writing={answering && at === turns.length - 1 ? thread : null}
          />
        ),
      )}
      {isWaiting(thread) && <BriefAnswer key={turns.length} text={null} writing={thread} />}
    </>
  )
}

interface AnswerProps {
  text: string | null
  /** The thread whose answer is still being written. */
  writing: Thread | null
}

function BriefAnswer({ text, writing }: AnswerProps) {
  return (
    <section className="brief-answer" data-brief-turn="assistant">
      <header>
        <h3>{t.chat.brief.answer}</h3>
        {writing && (
          <span className="note">
            <BriefStage answer stage={writing.stage} since={writing.askedAt} />
          </span>
        )}
      </header>
      {text && <Markdown text={text} />}
      {writing &&
        (text ? (
          <BriefGhost shape="tail" />
        ) : (
          <>
            <BriefGhost shape="paragraph" />
            <BriefGhost shape="list" />
          </>
        ))}
    </section>
  )
}
