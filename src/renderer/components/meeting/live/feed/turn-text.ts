import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { resolveTurnDisplayName } from '@renderer/meeting/state/turn-names'
import { clockText, longClock } from '@shared/time/clock'
import { type Milliseconds, SECOND } from '@shared/time/durations'

export function turnTime({ startMs }: TranscriptTurn): string {
  return clockText(startMs / SECOND)
}

function formatHhMmSs(time: Milliseconds): string {
  return longClock(time / SECOND)
}

/** "[00:01:15] Speaker A: Hello" */
export function turnClipboardText(turn: TranscriptTurn, speakerNames: Record<string, string>): string {
  const name = resolveTurnDisplayName(turn, speakerNames)
  return `[${formatHhMmSs(turn.startMs)}] ${name && `${name}: `}${turn.text}`
}
