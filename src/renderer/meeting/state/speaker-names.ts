/** The names that a meeting's speakers and single turns get. Each function returns the fields that change. */

import type { SpeakerRelabel } from '@renderer/lib/live/capture-state'
import { applyOwnerMicTurns } from '@renderer/lib/live/owner-mic'
import type { MeetingTranscript, TranscriptTurn } from './meeting-state'

type Changes = Partial<MeetingTranscript>

/** Puts on each turn the name typed for it, or else the owner's name where the microphone heard the owner. */
export function withTurnNames(turns: TranscriptTurn[], state: MeetingTranscript): TranscriptTurn[] {
  return applyOwnerMicTurns(turns, {
    ownerName: state.ownerSpeechName,
    userOverrides: state.speakerOverrides,
    speakerNames: state.speakerNames,
    autoNamedLabels: state.autoNamedSpeakerLabels,
    dismissed: state.ownerMicDismissed,
  })
}

export function nameOwner(state: MeetingTranscript, ownerSpeechName: string | null): Changes {
  return andTurnNames(state, { ownerSpeechName })
}

/** A blank name removes the label's name. */
export function nameSpeaker(state: MeetingTranscript, label: string, displayName: string, source?: 'auto'): Changes {
  const name = displayName.trim()
  const isAutomatic = name !== '' && source === 'auto'
  return andTurnNames(state, {
    speakerNames: withEntry(state.speakerNames, label, name),
    autoNamedSpeakerLabels: withEntry<true>(state.autoNamedSpeakerLabels, label, isAutomatic),
  })
}

/** A blank name clears the turn's name. The owner's name, once cleared, does not come back. */
export function nameTurn(state: MeetingTranscript, turnOrder: number, displayName?: string | null): Changes {
  const name = displayName?.trim() ?? ''
  const speakerOverrides = withEntry(state.speakerOverrides, `${turnOrder}`, name)
  const index = state.transcriptTurns.findIndex((turn) => turn.turnOrder === turnOrder)
  const stored = state.transcriptTurns[index]
  if (!stored) return { speakerOverrides }

  const { speakerOverride, speakerOverrideSource, ...unnamed } = stored
  const isDismissal = name === '' && speakerOverrideSource === 'owner-mic'
  return {
    speakerOverrides,
    transcriptTurns: state.transcriptTurns.with(index, name ? { ...unnamed, speakerOverride: name } : unnamed),
    ownerMicDismissed: isDismissal ? { ...state.ownerMicDismissed, [turnOrder]: true } : state.ownerMicDismissed,
  }
}

/**
 * A name belongs to a voice, so after a speaker revision it goes where most of its label's turns went. It never takes
 * the place of another typed name. The turns may carry their old labels or their new ones.
 */
export function moveNames(state: MeetingTranscript, speakerRelabels: readonly SpeakerRelabel[]): Changes {
  const typedNames = Object.entries(state.speakerNames)
    .filter(([label]) => !state.autoNamedSpeakerLabels[label])
    .map(([from, name]) => ({ name, from, to: labelOfMostTurns(from, state.transcriptTurns, speakerRelabels) }))

  // A name that cannot move stays, and may then be in the way of another.
  for (let blocked = findBlockedMove(typedNames); blocked; blocked = findBlockedMove(typedNames))
    blocked.to = blocked.from
  if (typedNames.every(({ from, to }) => from === to)) return { speakerRelabels }

  const moved = Object.fromEntries(typedNames.map(({ to, name }) => [to, name]))
  const automatic = Object.entries(state.speakerNames).filter(
    ([label]) => state.autoNamedSpeakerLabels[label] && !(label in moved),
  )
  return andTurnNames(state, {
    speakerRelabels,
    speakerNames: { ...Object.fromEntries(automatic), ...moved },
    autoNamedSpeakerLabels: Object.fromEntries(automatic.map(([label]) => [label, true])),
  })
}

function labelOfMostTurns(label: string, turns: TranscriptTurn[], relabels: readonly SpeakerRelabel[]): string {
  const movedOrders = new Set<number | undefined>(relabels.map(({ turnOrder }) => turnOrder))
  const staying = turns.filter(({ speaker, turnOrder }) => speaker === label && !movedOrders.has(turnOrder))
  const counts = new Map([[label, staying.length]])
  for (const { from, to } of relabels) if (from === label) counts.set(to, (counts.get(to) ?? 0) + 1)
  return [...counts].reduce((most, entry) => (entry[1] > most[1] ? entry : most))[0]
}

function findBlockedMove<Move extends { from: string; to: string }>(moves: Move[]): Move | undefined {
  return moves.findLast(
    (move) => move.to !== move.from && moves.some((other) => other !== move && other.to === move.to),
  )
}

function andTurnNames(state: MeetingTranscript, changes: Changes): Changes {
  return { ...changes, transcriptTurns: withTurnNames(state.transcriptTurns, { ...state, ...changes }) }
}

/** A copy with the entry set, or without it when the value is empty or false. */
function withEntry<Value>(map: Record<string, Value>, key: string, value: Value | '' | false): Record<string, Value> {
  const { [key]: _old, ...others } = map
  return value ? { ...others, [key]: value } : others
}
