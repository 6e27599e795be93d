import type { SuggestedSpeakerName } from '../live-ai/name-speakers'
import type { SegmentSpeakerChange } from '../speakers/speaker-change'
import type { Seconds } from '../time/durations'
import type { TranscriptSpeaker } from './transcripts'

/** `PATCH /transcripts/:id/speakers` takes a list of these as `speakers`. */
export interface SpeakerRename {
  /** The id of the speaker's row, or the label of the voice. */
  id: string
  displayName: string
}

/** `GET /transcripts/:id/speakers` */
export interface SpeakersReply {
  speakers: TranscriptSpeaker[]
}

/** `POST /transcripts/:id/speakers/ensure` takes a list of these as `speakers`, and adds the missing ones. */
export interface LabelledSpeaker {
  label: string
  name: string
}

export interface EnsuredSpeakers {
  success: true
  transcriptId: string
  created: number
  speakerIds: string[]
}

/** `POST /transcripts/:id/segments/speaker`. Refused with `LINES_CHANGED` when the lines no longer read as sent. */
export interface LineSpeakerChange {
  /** Places in the transcript's segments, both included. */
  from: number
  through: number
  change: SegmentSpeakerChange
  /** Changes `from` and every later line of the same speaker, in place of `from` to `through`. */
  laterSameSpeaker?: boolean
  check: { first: LineAsRead; last: LineAsRead }
}

export interface LineAsRead {
  start: Seconds
  text: string
}

export interface SpeakerSuggestion extends SuggestedSpeakerName {
  id: string
}

/** A name that the service gave by itself, because it knows the voice. */
export interface AutoNamedSpeaker {
  id: string
  speakerId: string
  label: string
  name: string
  /** Absent or `self`: it is the account owner's voice. */
  kind?: 'self' | 'live' | 'voice'
}

/** `GET /transcripts/:id/speakers/suggestions` */
export interface StoredSpeakerSuggestions {
  suggestions: SpeakerSuggestion[]
  autoNamed: AutoNamedSpeaker[]
  /** The service still listens for voices that it knows. */
  isRecognising?: boolean
}

/** `POST /transcripts/:id/speakers/suggest`. `asked` counts the voices without a name. */
export interface SuggestedSpeakers {
  suggestions: SpeakerSuggestion[]
  asked: number
}

/** `POST /transcripts/:id/speakers/suggestions/:suggestionId` takes it as `decision`. */
export type SuggestionDecision = 'accepted' | 'rejected'
