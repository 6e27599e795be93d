import type { Milliseconds, Seconds } from '@shared/time/durations'

export interface SavedTurn {
  text: string
  /** The live label: `A`, or `A#2` on a further connection. */
  speaker?: string
  startMs: Milliseconds
  endMs: Milliseconds
  turnOrder?: number
  /** What was heard, where the person has corrected the text. */
  recognizedText?: string
}

export interface LiveSpeakerNames {
  /** By the label of the speaker. */
  speakerNames?: Record<string, string>
  /** The labels whose name the person did not type. */
  autoNamedSpeakerLabels?: Record<string, true>
  /** Names of single turns, by turn order. */
  speakerOverrides?: Record<string, string>
}

/** All that is known of a meeting at Stop. */
export interface SavePipelineInput extends LiveSpeakerNames {
  meetingSessionId: string
  title: string
  attendees: string[]
  /** As the person wrote them, in Markdown. */
  notes: string
  transcriptTurns: SavedTurn[]
  /** `transcriptTextOf(transcriptTurns)`. */
  transcriptText: string
  templateId: string | null
  /** The cloud's model for the notes. */
  modelId: string | null
  projectId: string | null
  /** Stop & Save: no AI notes. */
  skipEnhance: boolean
  /** Without it the save looks in the backups. */
  audioBlob?: Blob | null
  /** It was stopped before anything was recorded, so no sound is missing. */
  hasOnlyNotes?: boolean
  /** Null for a meeting kept on this computer. */
  streamingSessionId: string | null
  /** Since the epoch. Without it the save asks the main process. */
  endedAt?: Milliseconds

  isOfflineMode?: boolean
  /** The live session on this computer, which becomes the staging id. */
  offlineSessionId?: string
  offlineDurationSec?: Seconds
  /** A value of the model picker, with the prefix `local-`. */
  offlineLlmModelId?: string
  offlineLanguage?: string | null
  offlineSttModelId?: string
  offlineHasVideo?: boolean
  /** Of a meeting that an earlier version stopped it is not known. */
  offlineHasTypedNotes?: boolean
  /** A cloud meeting has given its collections to its streaming session. */
  offlineCollectionIds?: string[]
}

export function transcriptTextOf(turns: readonly SavedTurn[]): string {
  return turns.map(({ speaker, text }) => `${speaker || 'Speaker'}: ${text}`).join('\n')
}

/** The id under which the meeting's WAV and browser backup are filed. */
export function recoveryKeyOf(input: SavePipelineInput): string {
  return input.offlineSessionId || input.streamingSessionId || input.meetingSessionId
}

export function isEmptyMeetingShell({
  streamingSessionId,
  transcriptTurns,
  notes,
}: Pick<SavePipelineInput, 'streamingSessionId' | 'transcriptTurns' | 'notes'>): boolean {
  const hasWords = transcriptTurns.some(({ text }) => text.trim()) || notes.replace(/<[^>]*>/g, '').trim() !== ''
  return !streamingSessionId && !hasWords
}
