import { useMemo, useState } from 'react'
import { ChatFolder, type FoldedChat } from '../../shared/chat-fold'
import type { GrowingList } from '../../shared/growing-list'
import type { ChatItem } from '../../shared/session/chat-item'
import { firstIndex } from './virtual-rows'

/** The rows in which a conversation is drawn. An item's place in it isn't always that of its row. */
export interface ChatRows {
  readonly length: number
  /** The place of a row's first item. */
  startOf(row: number): number
  /** The row of the item at a place. */
  rowOf(place: number): number
  /** One item, or a run that is folded into one line. */
  itemsOf(row: number): ChatItem[]
  /** The ids of items that have no row. */
  readonly leftOut: ReadonlySet<string>
}

const NONE: ReadonlySet<string> = new Set()

/** A row for each item. */
function plainRows(items: GrowingList<ChatItem>): ChatRows {
  return {
    length: items.length,
    startOf: row => row,
    rowOf: place => place,
    itemsOf: row => items.slice(row, row + 1),
    leftOut: NONE,
  }
}

/** Runs of calls are one row. */
function foldedRows(items: GrowingList<ChatItem>, { starts, leftOut }: FoldedChat): ChatRows {
  const startOf = (row: number) => starts.at(row) ?? items.length
  return {
    length: starts.length,
    startOf,
    rowOf: place => Math.max(0, firstIndex(starts.length, row => startOf(row) > place) - 1),
    itemsOf: row =>
      items.slice(startOf(row), startOf(row + 1)).filter(({ id }) => !leftOut.has(id)),
    leftOut,
  }
}

/** The same object for the same items: another one says that a row is new or changed. */
export function useChatRows(items: GrowingList<ChatItem>, folds: boolean): ChatRows {
  const [folder] = useState(() => new ChatFolder())
  return useMemo(
    () => (folds ? foldedRows(items, folder.fold(items)) : plainRows(items)),
    [items, folds, folder],
  )
}
