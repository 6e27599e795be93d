/** Where the words that are not committed yet are drawn. */

import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import type { Milliseconds } from '@shared/time/durations'

/** Tentative words differ from committed ones in tone alone, so that nothing moves when they settle. */
export const TENTATIVE_TEXT_CLASS = 'opacity-(--qv-tentative)'

export interface TentativeText {
  partialText: string
  /** The committed turn that the words continue … */
  partialTailTurnId?: string
  partialTailTurnOrder?: number
  /** … or the new line that they begin. */
  provisionalLineId?: string
  provisionalStartMs?: Milliseconds
}

interface TentativePlace {
  /** The turns, and after them the provisional row if there is one. */
  rows: readonly TranscriptTurn[]
  /** The row that ends with the words. Null when they stand below the list, or there are none. */
  tailIndex: number | null
}

/** Null for the turn that is being edited: the tail would stand beside its text box. */
function inlineTailIndex(
  turns: readonly TranscriptTurn[],
  { partialText, partialTailTurnId: id, partialTailTurnOrder: order }: TentativeText,
  editedIndex: number | null,
): number | null {
  if (!partialText.trim() || (id === undefined && order === undefined)) return null
  const index = turns.findLastIndex(
    ({ turnId, turnOrder }) => (id !== undefined && turnId === id) || (order !== undefined && turnOrder === order),
  )
  return index < 0 || index === editedIndex ? null : index
}

export function placeTentativeText(
  turns: readonly TranscriptTurn[],
  tentative: TentativeText,
  editedIndex: number | null,
): TentativePlace {
  const tailIndex = inlineTailIndex(turns, tentative, editedIndex)
  const { partialText, provisionalLineId: lineId } = tentative
  if (tailIndex !== null || !lineId || !partialText.trim() || turns.some((turn) => turn.lineId === lineId)) {
    return { rows: turns, tailIndex }
  }
  const startMs = tentative.provisionalStartMs ?? turns.at(-1)?.endMs ?? 0
  return { rows: [...turns, { text: '', lineId, startMs, endMs: startMs, isFinal: false }], tailIndex: turns.length }
}
