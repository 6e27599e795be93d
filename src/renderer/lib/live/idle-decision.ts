import { MINUTE, type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'

const NO_SOUND_AFTER_MS: Milliseconds = MINUTE

/** `no-sound`: the capture hears nothing at all. `quiet`: it hears the room, but nobody speaks. */
type SilenceCause = 'no-sound' | 'quiet'

/** Why a recording pauses itself. `length`: it has reached the person's limit. */
export type IdleCause = SilenceCause | 'length'

/** 0 turns a threshold off. */
export interface IdleThresholds {
  warningSec: Seconds
  autopauseSec: Seconds
}

/** All times are of one clock. */
export interface IdleInput extends IdleThresholds {
  nowMs: Milliseconds
  lastTranscriptAtMs: Milliseconds
  lastMicSpeechAtMs: Milliseconds
  lastLoudAudioAtMs: Milliseconds
  /** The last frame that was not digital silence. */
  lastAudiblePcmAtMs: Milliseconds
  engine: 'local' | 'cloud'
}

export interface IdleDecision {
  idleSec: Seconds
  warning: boolean
  autoPause: boolean
  cause: SilenceCause
}

/** Keeps an abandoned meeting from streaming silence for hours. One on this computer is never interrupted. */
export function decideMeetingIdle(input: IdleInput): IdleDecision {
  const lastActivityMs = Math.max(input.lastTranscriptAtMs, input.lastMicSpeechAtMs, input.lastLoudAudioAtMs)
  const idleSec = Math.max(0, Math.floor((input.nowMs - lastActivityMs) / SECOND))
  const hasReached = (threshold: Seconds) => input.engine !== 'local' && threshold > 0 && idleSec >= threshold
  return {
    idleSec,
    warning: hasReached(input.warningSec),
    autoPause: hasReached(input.autopauseSec),
    cause: input.nowMs - input.lastAudiblePcmAtMs >= NO_SOUND_AFTER_MS ? 'no-sound' : 'quiet',
  }
}

/** The figures of the idle dialog, each at least one minute. */
export function idleDialogMinutes({ warningSec, autopauseSec }: IdleThresholds) {
  const minutes = (seconds: Seconds) => Math.max(1, Math.round(seconds / 60))
  return {
    warningMin: minutes(warningSec),
    pauseMin: minutes(autopauseSec),
    pauseInMin: minutes(autopauseSec - warningSec),
  }
}
