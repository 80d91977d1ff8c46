import { createContext, useLayoutEffect, useMemo, useRef } from 'react'
import type { BriefMark } from '../../shared/brief'
import type { ChatPaneProps } from './chat-pane-props'
import { Draft } from './composer/draft'

/** What rows can ask of the place in which their conversation is drawn. */
export type RowServices = Pick<
  ChatPaneProps,
  | 'onRespondPermission'
  | 'onAnswerQuestions'
  | 'onAnswerMailSend'
  | 'onOpenRepoPage'
  | 'onOpenBrief'
  | 'onQuote'
  | 'loadToolResult'
  | 'shells'
  | 'look'
>

export const RowServices = createContext<RowServices>({
  onRespondPermission: () => {},
  onAnswerQuestions: () => {},
})

/** A turn runs. */
export const RunningTurn = createContext(false)

/** Keeps what is written on the cards of questions. */
export const CardDraft = createContext(new Draft())

export const QuestionBrief = createContext<BriefMark | null>(null)

/** The same object from draw to draw, so that no row is drawn again because its pane was. */
export function useRowServices(props: RowServices): RowServices {
  const onRespondPermission = useSteady(props.onRespondPermission)!
  const onAnswerQuestions = useSteady(props.onAnswerQuestions)!
  const onAnswerMailSend = useSteady(props.onAnswerMailSend)
  const onOpenRepoPage = useSteady(props.onOpenRepoPage)
  const onOpenBrief = useSteady(props.onOpenBrief)
  const onQuote = useSteady(props.onQuote)
  const loadToolResult = useSteady(props.loadToolResult)
  const { look, shells } = props
  return useMemo(
    () => ({
      onRespondPermission,
      onAnswerQuestions,
      onAnswerMailSend,
      onOpenRepoPage,
      onOpenBrief,
      onQuote,
      loadToolResult,
      shells,
      look,
    }),
    [
      onRespondPermission,
      onAnswerQuestions,
      onAnswerMailSend,
      onOpenRepoPage,
      onOpenBrief,
      onQuote,
      loadToolResult,
      shells,
      look,
    ],
  )
}

/** A function that calls the latest one given; none as long as none is. */
function useSteady<Args extends unknown[], Result>(
  given: ((...args: Args) => Result) | undefined,
): ((...args: Args) => Result) | undefined {
  const latest = useRef(given)
  useLayoutEffect(() => {
    latest.current = given
  })
  const exists = given !== undefined
  return useMemo(() => (exists ? (...args: Args) => latest.current!(...args) : undefined), [exists])
}
