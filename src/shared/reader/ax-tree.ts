/**
 * One element of another application's screen, as the system's accessibility tells it. Trees have
 * up to 20,000 of them, hence the short keys. What they hold was written by other people.
 */
export interface AxNode {
  /** Role, such as "AXButton". */
  r?: string
  /** Subrole. */
  s?: string
  /** Class names of the web page's element behind it, and that element's id. */
  c?: string[]
  i?: string
  /** Title, value, description and address. */
  t?: string
  v?: string
  d?: string
  u?: string
  /** Children, in the order of the screen. */
  k?: AxNode[]
  /** On the root only: the tree was too large to be read to its end. */
  cut?: boolean
}

/**
 * Parents before children, in the order of the screen. A visit that answers false leaves out what
 * is below. Without recursion: a page may be nested deeper than the stack.
 */
export function walkTree(root: AxNode, visit: (node: AxNode) => unknown): void {
  const next = [root]
  for (let node = next.pop(); node; node = next.pop()) {
    if (visit(node) === false || !node.k) continue
    for (let at = node.k.length - 1; at >= 0; at--) next.push(node.k[at]!)
  }
}

export function findNode(root: AxNode, test: (node: AxNode) => boolean): AxNode | null {
  const next = [root]
  for (let node = next.pop(); node; node = next.pop()) {
    if (test(node)) return node
    if (!node.k) continue
    for (let at = node.k.length - 1; at >= 0; at--) next.push(node.k[at]!)
  }
  return null
}

export function hasClass({ c }: AxNode, test: (name: string) => boolean): boolean {
  return c?.some(test) ?? false
}
