import { asText } from '../../shared/read'
import { authorOf, type Fields, nodesOf } from './graphql-answer'

/**
 * A thread is open until somebody resolves it, also when its line has changed, and a comment until
 * somebody hides it. An approval takes back what its author wrote in earlier reviews.
 */
export function objectorsOf(pr: Fields): string[] {
  const nameOf = (item: Fields) => authorOf(item).login || 'ghost'
  const isOther = (item: Fields) => item.viewerDidAuthor !== true && !authorOf(item).bot
  const reviewers = new Set<string>()
  for (const review of nodesOf(pr.reviews).filter(isOther)) {
    const { state } = review
    const speaks = state === 'COMMENTED' && asText(review.body).trim() !== ''
    if (state === 'APPROVED') reviewers.delete(nameOf(review))
    else if (speaks || state === 'CHANGES_REQUESTED') reviewers.add(nameOf(review))
  }
  const words = [
    ...nodesOf(pr.latestOpinionatedReviews).filter(({ state }) => state === 'CHANGES_REQUESTED'),
    ...nodesOf(pr.comments).filter(({ isMinimized }) => isMinimized !== true),
    ...nodesOf(pr.reviewThreads)
      .filter(({ isResolved }) => isResolved === false)
      .flatMap(({ comments }) => nodesOf(comments)),
  ]
  return [...new Set([...reviewers, ...words.filter(isOther).map(nameOf)])]
}
