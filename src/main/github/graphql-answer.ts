import { asList, asRecord, asText } from '../../shared/read'

// How GraphQL is asked about a repository, and where its answers keep what they found.

export const ofPullRequest = (...selection: string[]) =>
  [
    'query($owner:String!,$name:String!,$number:Int!,$after:String){repository(owner:$owner,name:$name){pullRequest(number:$number){',
    ...selection.map(line => `  ${line}`),
    '}}}',
  ].join('\n')

export type Fields = Record<string, unknown>

export const dataOf = (out: string) => asRecord(asRecord(JSON.parse(out)).data)
export const repositoryOf = (out: string) => asRecord(dataOf(out).repository)
export const pullRequestOf = (out: string) => asRecord(repositoryOf(out).pullRequest)
export const nodesOf = (connection: unknown): Fields[] =>
  asList(asRecord(connection).nodes).map(asRecord)

/** Where the next page of a list begins; null after the last. */
export function endOf(connection: unknown): string | null {
  const { hasNextPage, endCursor } = asRecord(asRecord(connection).pageInfo)
  return hasNextPage === true ? asText(endCursor) || null : null
}

export interface PrAuthor {
  login: string
  bot: boolean
}

export function authorOf(item: Fields): PrAuthor {
  const author = asRecord(item.author)
  return { login: asText(author.login), bot: author.__typename === 'Bot' }
}
