/** The live transcript shows a speaker's consecutive turns as one block. */

import { TURN_EPOCH_STRIDE } from '@renderer/lib/live/cloud/turns/speaker-keys'
import { SECOND } from '@shared/time/durations'
import type { TranscriptTurn } from './meeting-state'

const BLOCK_BREAK_GAP_MS = 10 * SECOND
export const MAX_TURNS_PER_BLOCK = 8

export interface TurnBlock {
  /** The row key of its first turn. */
  key: string
  /** Positions in the list of turns. */
  indexes: number[]
}

export interface BlockOptions {
  /** This turn stands alone, while its speaker is being changed. */
  isolateIdx?: number | null
  /** The row of words that are not committed yet, and the order of the turn that it stands for. */
  provisional?: { idx: number; turnOrder?: number } | null
}

export function groupTurnsIntoBlocks(
  turns: readonly TranscriptTurn[],
  { isolateIdx, provisional }: BlockOptions = {},
): TurnBlock[] {
  const blocks: TurnBlock[] = []
  let lastLabel: string | null = null
  let lastEndMs = 0
  let lastEpoch: number | null = null

  for (const [index, turn] of turns.entries()) {
    const block = blocks.at(-1)
    const label = index === isolateIdx ? null : groupLabel(turn)
    const epoch = turnEpochOf(index === provisional?.idx ? provisional.turnOrder : turn.turnOrder)
    // After a reconnect the same letter may be somebody else.
    const isSameStream = epoch === null || lastEpoch === null || epoch === lastEpoch
    const continues = label !== null && label === lastLabel && turn.startMs - lastEndMs <= BLOCK_BREAK_GAP_MS

    if (block && continues && isSameStream && block.indexes.length < MAX_TURNS_PER_BLOCK) {
      block.indexes.push(index)
      if (epoch !== null) lastEpoch = epoch
    } else {
      blocks.push({ key: turnRowKey(turn, index), indexes: [index] })
      lastEpoch = epoch
    }
    lastLabel = label
    lastEndMs = Math.max(turn.endMs, turn.startMs)
  }
  return blocks
}

function turnEpochOf(turnOrder: number | null | undefined): number | null {
  return typeof turnOrder === 'number' ? Math.floor(turnOrder / TURN_EPOCH_STRIDE) : null
}

/** The line's id comes first: it stays the same when tentative words become a turn. */
export function turnRowKey({ lineId, turnId, turnOrder }: TranscriptTurn, position: number): string {
  return lineId ?? turnId ?? (turnOrder === undefined ? `position:${position}` : `order:${turnOrder}`)
}

function groupLabel({ speaker, speakerOverride }: TranscriptTurn): string | null {
  return speaker && !speakerOverride ? speaker : null
}
