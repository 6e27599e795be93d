import type { CaptureState, SpeakerRelabel } from '@renderer/lib/live/capture-state'
import type { OwnerMicTurn } from '@renderer/lib/live/owner-mic'
import type { CollectionLabel } from '@shared/cloud/collections'
import type { Milliseconds } from '@shared/time/durations'

/** `enhancing`: Stop was pressed and the save runs. It ends in `completed` or `error`. */
export type MeetingStatus = 'idle' | 'recording' | 'paused' | 'enhancing' | 'completed' | 'error'

export function isLiveMeetingStatus(status: MeetingStatus): boolean {
  return status === 'recording' || status === 'paused'
}

/** One line of the live transcript. Its times count from the start of the recording. */
export interface TranscriptTurn extends OwnerMicTurn {
  text: string
  startMs: Milliseconds
  endMs: Milliseconds
  isFinal: boolean
  turnId?: string
  lineId?: string
  /** Only on a turn that the person corrected: the text as it was last recognised. */
  recognizedText?: string
}

export type StartCollectionChip = CollectionLabel

export interface SelectedTemplate {
  id?: string
  name: string
  emoji: string | null
  meeting_context: string
  sections_json: { heading: string; description: string; order?: number }[]
}

export interface Bookmark {
  id: string
  timestampMs: Milliseconds
  /** It was written into the notes already. */
  inNotes: boolean
}

/** `both` is the microphone and the computer's sound. */
export type MeetingSource = 'both' | 'microphone'

/** What is known of a meeting when it starts. */
export interface MeetingDetails {
  meetingSessionId: string | null
  title: string | null
  detectionMethod?: 'calendar' | 'app' | 'audio' | 'manual'
  /** Names or addresses from the calendar event. */
  attendees: string[]
  calendarDescription: string
  /** It is recorded and transcribed on this computer. */
  isOfflineMode: boolean
  source: MeetingSource
  startCollections: StartCollectionChip[]
  /** The capture had not begun when the meeting was started. */
  awaitingCapture: boolean
  /** Its screen has been recorded, too. */
  hasVideo: boolean
}

/** The recording manager's state, without what the store keeps in a form of its own. */
export interface MeetingCapture
  extends Omit<CaptureState, 'status' | 'error' | 'segments' | 'transcript' | 'speakerRelabels'> {
  /** The id under which the audio backups are filed. On this computer it is the live session's. */
  streamingSessionId: string | null
  isMicMuted: boolean
  /** When `startPhase` began, since the epoch. */
  startPhaseSinceMs: Milliseconds | null
}

export interface MeetingTranscript {
  transcriptTurns: TranscriptTurn[]
  /** By the label of the speaker. */
  speakerNames: Record<string, string>
  /** The labels whose name the person did not type. */
  autoNamedSpeakerLabels: Record<string, true>
  /** Names typed on single turns, by turn order. */
  speakerOverrides: Record<string, string>
  /** The name for turns that the microphone shows to be the owner's. */
  ownerSpeechName: string | null
  /** Turns from which the person removed that name, by turn order. */
  ownerMicDismissed: Record<string, true>
  /** The speaker revision that was applied last. */
  speakerRelabels: readonly SpeakerRelabel[]
}

export interface MeetingState extends MeetingDetails, MeetingCapture, MeetingTranscript {
  status: MeetingStatus
  bookmarks: Bookmark[]
  /** The AI model for notes and questions. Empty for the service's default. */
  selectedModelId: string
  selectedTemplate: SelectedTemplate | null
  /** The template's scaffold that was last put into the empty notes. */
  lastInjectedScaffold: string | null
  transcriptId: string | null
  enhancedNotes: string | null
  errorMessage: string | null
}
