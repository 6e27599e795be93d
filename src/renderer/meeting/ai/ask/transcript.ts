/** The part of the transcript that goes with a question. */
import { buildTranscriptForLLM } from '@renderer/meeting/state/llm-transcript'
import type { MeetingState, TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { clockText } from '@shared/time/clock'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'

export const CATCH_UP_WINDOW_MS = 5 * MINUTE

const MAX_CATCH_UP_TURNS = 60
const UNTIMED_CATCH_UP_TURNS = 12

interface Turn {
  text: string
  startMs?: Milliseconds
}

/** With the turn that is still open: its words are on screen already, and a long one may be most of what was missed. */
export function turnsSoFar({ transcriptTurns, partialTranscript, partialStartMs }: MeetingState): TranscriptTurn[] {
  const startMs = partialStartMs ?? transcriptTurns.at(-1)?.endMs ?? 0
  return [...transcriptTurns, { text: partialTranscript, startMs, endMs: startMs, isFinal: false }]
}

export function recentTurnsForCatchUp<Own extends Turn>(turns: readonly Own[]): Own[] {
  const spoken = turns.filter(({ text }) => text.trim())
  const newestStart = spoken.reduce((latest, turn) => Math.max(latest, startOf(turn)), 0)
  if (newestStart === 0) return spoken.slice(-UNTIMED_CATCH_UP_TURNS)
  // A turn without a time, or with an earlier one, stays with the turn before it.
  const first = spoken.findIndex((turn) => newestStart - startOf(turn) <= CATCH_UP_WINDOW_MS)
  return spoken.slice(first).slice(-MAX_CATCH_UP_TURNS)
}

/** Each turn begins with its time, so that an answer can cite it. */
export function timedTranscript(turns: readonly TranscriptTurn[], speakerNames: Record<string, string>): string {
  return turns
    .filter(({ text }) => text.trim())
    .map((turn) => `[${clockText(turn.startMs / SECOND)}] ${buildTranscriptForLLM([turn], speakerNames)}`)
    .join('\n')
}

export function transcriptLengthOf(turns: readonly Turn[]): number {
  return turns.reduce((length, { text }) => length + text.length, 0)
}

function startOf({ startMs = 0 }: Turn): Milliseconds {
  return Number.isFinite(startMs) ? startMs : 0
}
