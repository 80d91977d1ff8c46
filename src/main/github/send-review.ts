import { t } from '../../shared/i18n'
import { asList, asRecord, asText } from '../../shared/read'
import { isAiReviewBody } from '../../shared/review/ai-review'
import type { PostedThread } from '../../shared/review/posted-review'
import { isLostWay } from './lost-way'

export interface AiReviewPost {
  commitOid: string
  body: string
  threads: PostedThread[]
}

export const PENDING_REVIEWS_QUERY =
  'query($owner:String!,$name:String!,$number:Int!){repository(owner:$owner,name:$name){pullRequest(number:$number){id reviews(last:50,states:[PENDING]){nodes{id body}}}}}'
const ADD_REVIEW =
  'mutation($pr:ID!,$commit:GitObjectID!,$body:String!){addPullRequestReview(input:{pullRequestId:$pr,commitOID:$commit,body:$body}){pullRequestReview{id}}}'
const ADD_LINE_THREAD =
  'mutation($review:ID!,$path:String!,$body:String!,$line:Int!){addPullRequestReviewThread(input:{pullRequestReviewId:$review,path:$path,body:$body,line:$line,side:RIGHT}){thread{id}}}'
const ADD_FILE_THREAD =
  'mutation($review:ID!,$path:String!,$body:String!){addPullRequestReviewThread(input:{pullRequestReviewId:$review,path:$path,body:$body,subjectType:FILE}){thread{id}}}'
const SUBMIT_REVIEW =
  'mutation($review:ID!,$body:String!){submitPullRequestReview(input:{pullRequestReviewId:$review,event:COMMENT,body:$body}){pullRequestReview{state}}}'
const DELETE_REVIEW =
  'mutation($review:ID!){deletePullRequestReview(input:{pullRequestReviewId:$review}){pullRequestReview{id}}}'

/** `pending`: what GitHub answered to the query above. Answers the ids of the threads. */
export async function sendReview(
  pending: string,
  review: AiReviewPost,
  graphql: (query: string, variables: string[]) => Promise<string>,
): Promise<string[]> {
  const mutate = async (query: string, variables: string[]) =>
    asRecord(asRecord(JSON.parse(await graphql(query, variables))).data)

  const found = asRecord(JSON.parse(pending))
  const pullRequest = asRecord(asRecord(asRecord(found.data).repository).pullRequest)
  const prId = asText(pullRequest.id)
  if (!prId) throw new Error(t.aiReview.skip.noId)
  // GitHub allows one pending review a person. What an earlier try had to leave goes; a review
  // that the person is writing stays, and this one is refused.
  for (const { id, body } of asList(asRecord(pullRequest.reviews).nodes).map(asRecord)) {
    if (isAiReviewBody(asText(body))) await mutate(DELETE_REVIEW, ['-f', `review=${id}`])
  }

  const start = ['-f', `pr=${prId}`, '-f', `commit=${review.commitOid}`]
  const adding = mutate(ADD_REVIEW, [...start, '-f', `body=${review.body}`])
  const added = asRecord((await adding).addPullRequestReview)
  const reviewId = asText(asRecord(added.pullRequestReview).id)
  if (!reviewId) throw new Error(t.aiReview.skip.noId)

  const ofReview = ['-f', `review=${reviewId}`]
  const addThread = async (query: string, path: string, body: string, line: string[] = []) => {
    const place = [...ofReview, '-f', `path=${path}`, '-f', `body=${body}`, ...line]
    const added = asRecord((await mutate(query, place)).addPullRequestReviewThread)
    return asText(asRecord(added.thread).id)
  }
  /** GitHub cuts large diffs short, and takes no line that it doesn't show. */
  const addToLine = async ({ path, line, body }: PostedThread) => {
    try {
      return await addThread(ADD_LINE_THREAD, path, body, ['-F', `line=${line}`])
    } catch (error) {
      if (isLostWay(error)) throw error
      return ''
    }
  }
  try {
    const ids: string[] = []
    for (const thread of review.threads) {
      const id =
        (thread.line !== null && (await addToLine(thread))) ||
        (await addThread(ADD_FILE_THREAD, thread.path, thread.onFile))
      // The review would speak of findings that aren't there.
      if (!id) throw new Error(t.aiReview.skip.noId)
      ids.push(id)
    }
    await mutate(SUBMIT_REVIEW, [...ofReview, '-f', `body=${review.body}`])
    return ids
  } catch (error) {
    // A pending review would be shown to the person as a half-written one of their own.
    await mutate(DELETE_REVIEW, ofReview).catch(() => {})
    throw error
  }
}
