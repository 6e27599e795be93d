import type { LiveSegment } from '@shared/recordings/live-segment'
import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import type { IdleCause } from './idle-decision'

export type CaptureStatus = 'idle' | 'connecting' | 'recording' | 'paused' | 'processing' | 'complete' | 'error'
export type StartPhase = 'microphone' | 'system' | 'microphone-and-system' | 'connecting' | 'model'
export type CaptureStoppedReason = 'recorder-error' | 'context-suspended' | 'unknown'

export interface SpeakerRelabel {
  turnOrder: number
  from: string | undefined
  to: string
}

/** While there is open text, exactly one of the two groups of pointers says where it is drawn. */
export interface LiveTranscriptState<Time extends number = number> {
  segments: LiveSegment<Time>[]
  /** The committed text. */
  transcript: string
  /** The open turn: all of it, its settled part and its moving words. */
  partialTranscript: string
  partialFinalText: string
  partialUnfinalText: string
  partialSpeaker?: string
  /** The open turn continues this committed line … */
  partialTailTurnId?: string
  partialTailTurnOrder?: number
  /** … or is a line of its own. */
  partialLineId?: string
  partialLineTurnOrder?: number
  partialStartMs?: Milliseconds
  /** The label moves of the last speaker revision. */
  speakerRelabels?: SpeakerRelabel[]
  liveSpeakerNames?: Record<string, string>
  liveSpeakingNow?: string | null
  liveYouLabel?: string
  liveYouLabels?: string[]
  /** What the main process tells of the voices. */
  liveVoices?: LiveSpeakerUpdate
}

/** What both recording managers publish. Segments count in milliseconds in the cloud, in seconds on this computer. */
export interface CaptureState<Time extends number = number> extends LiveTranscriptState<Time> {
  status: CaptureStatus
  /** Set only while connecting. */
  startPhase?: StartPhase
  /** Whole seconds of recorded sound. */
  duration: Seconds
  error?: string

  /** Levels run from 0 to 1, and are 0 while paused. */
  audioLevel: number
  micLevel: number
  systemLevel: number
  micDeviceLabel: string | null

  silenceDurationSec: Seconds
  idleWarning: boolean
  idleAutoPaused: boolean
  idleCause?: IdleCause
  /** When a long pause ends by itself. On this computer it never does. */
  pauseEndsAt?: Milliseconds

  /** Whole seconds since the last frame of sound arrived. */
  pcmStallSec: Seconds
  audioCaptureStopped: boolean
  audioCaptureStoppedReason?: CaptureStoppedReason
  audioSourceDegraded: boolean
  audioSourceDegradedReason?: 'mic-ended' | 'system-ended' | 'all-ended'
  localBackupStalled: boolean
  isReconnecting: boolean
  reconnectAttempt: number
}

export function createCaptureState<Time extends number>(): CaptureState<Time> {
  return {
    status: 'idle',
    duration: 0,
    segments: [],
    transcript: '',
    partialTranscript: '',
    partialFinalText: '',
    partialUnfinalText: '',
    audioLevel: 0,
    micLevel: 0,
    systemLevel: 0,
    micDeviceLabel: null,
    silenceDurationSec: 0,
    idleWarning: false,
    idleAutoPaused: false,
    pcmStallSec: 0,
    audioCaptureStopped: false,
    audioSourceDegraded: false,
    localBackupStalled: false,
    isReconnecting: false,
    reconnectAttempt: 0,
  }
}

/** The first step of a start is named after the devices that it opens. */
export function deviceStartPhase(source: 'microphone' | 'system' | 'both'): StartPhase {
  return source === 'both' ? 'microphone-and-system' : source
}
