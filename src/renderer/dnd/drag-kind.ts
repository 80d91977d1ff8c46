type Types = Pick<DataTransfer, 'types'>

/** While something is dragged, its types are all that can be seen of it. */
export function carries(data: Types | null, type: string): boolean {
  return data?.types.includes(type) ?? false
}

export interface DragKind {
  set(data: DataTransfer, id: string): void
  is(data: Types | null): boolean
  read(data: DataTransfer | null): string | null
}

/** Something of the window that can be dragged, by a type of its own: kinds never mix. */
export function dragKind(mime: string): DragKind {
  return {
    set(data, id) {
      data.setData(mime, id)
      data.effectAllowed = 'move'
    },
    is: data => carries(data, mime),
    read: data => (carries(data, mime) && data?.getData(mime)) || null,
  }
}

export const repoTabDrag = dragKind('application/x-quorl-repo-tab')
