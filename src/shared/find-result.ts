import type { Rectangle } from './geometry'

/** Where a search in a page stands. */
export interface FindResult {
  requestId: number
  activeMatchOrdinal: number
  matches: number
  finalUpdate: boolean
  selectionArea: Rectangle | null
}
