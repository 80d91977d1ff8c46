/** A comma inside quotes belongs to the name. Strangers write this, so no quote is looked for twice. */
export function splitAddresses(list: string): string[] {
  return list.match(/(?:"(?:\\.|[^"])*"?|[^,])+/g) ?? []
}

/** Without the names, each once. */
function addressesOf(list: string): Set<string> {
  const written = splitAddresses(list).map(one => /<([^<>]*)>\s*$/.exec(one)?.[1] ?? one)
  return new Set(written.map(address => address.trim().toLowerCase()).filter(Boolean))
}

/** Whether two headers lead to the same mailboxes, whatever their names and order. */
export function isSamePeople(a: string, b: string): boolean {
  const [those, these] = [addressesOf(a), addressesOf(b)]
  return those.size === these.size && [...those].every(address => these.has(address))
}
