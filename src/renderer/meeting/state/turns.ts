/** Changes to the list of turns. Each returns the same list when nothing changes. */

import type { MeetingTranscript, TranscriptTurn } from './meeting-state'
import { withTurnNames } from './speaker-names'

export function appendTurn(state: MeetingTranscript, turn: TranscriptTurn): TranscriptTurn[] {
  return [...state.transcriptTurns, ...withTurnNames([turn], state)]
}

/** The name and the correction that the person gave a turn survive a refinement of its text. */
export function upsertTurn(state: MeetingTranscript, turn: TranscriptTurn): TranscriptTurn[] {
  const turns = state.transcriptTurns
  const index = turns.findIndex((stored) => isSameTurn(stored, turn))
  const stored = turns[index]
  if (!stored) return appendTurn(state, turn)

  const [merged = turn] = withTurnNames([{ ...turn, ...keptName(stored), ...keptCorrection(stored, turn.text) }], state)
  return sameTurnFields(merged, stored) ? turns : turns.with(index, merged)
}

export function correctTurn(turns: TranscriptTurn[], index: number, text: string): TranscriptTurn[] {
  const turn = turns[index]
  if (!turn || turn.text === text) return turns
  return turns.with(index, { ...turn, text, recognizedText: turn.recognizedText ?? turn.text })
}

function isSameTurn(stored: TranscriptTurn, { turnId, turnOrder }: TranscriptTurn): boolean {
  return (
    (turnId !== undefined && stored.turnId === turnId) || (turnOrder !== undefined && stored.turnOrder === turnOrder)
  )
}

function keptName({ speakerOverride, speakerOverrideSource }: TranscriptTurn): Partial<TranscriptTurn> {
  return speakerOverride ? { speakerOverride, speakerOverrideSource } : {}
}

/** A line on this computer grows while it is spoken: its new words go behind the corrected ones. */
function keptCorrection({ text, recognizedText }: TranscriptTurn, newText: string): Partial<TranscriptTurn> {
  if (recognizedText === undefined) return {}
  const newWords = newText.startsWith(`${recognizedText} `) ? newText.slice(recognizedText.length) : ''
  return { text: text + newWords, recognizedText: newText }
}

function sameTurnFields(a: TranscriptTurn, b: TranscriptTurn): boolean {
  return (Object.keys({ ...a, ...b }) as (keyof TranscriptTurn)[]).every((field) => a[field] === b[field])
}
