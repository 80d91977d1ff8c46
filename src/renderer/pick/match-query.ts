import type { RepoEntry } from '../../shared/repos'

/** One rule for every list: what finds a row in one finds it in the other. */
function queryTerms(query: string): string[] {
  return query.toLowerCase().split(/\s+/).filter(Boolean)
}

function matchesQuery(text: string, terms: string[]): boolean {
  const lower = text.toLowerCase()
  return terms.every(term => lower.includes(term))
}

// Neither list is sorted by how well a name fits: rows would jump while the user walks them.

export function filterRepos(entries: RepoEntry[], query: string): RepoEntry[] {
  const terms = queryTerms(query)
  return entries.filter(({ label }) => matchesQuery(label, terms))
}

export function filterBranches(names: string[], query: string): string[] {
  const terms = queryTerms(query)
  return names.filter(name => matchesQuery(name, terms))
}
