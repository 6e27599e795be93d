import type { Milliseconds } from '../time/durations'

/** The models that tell live voices apart. The first is used unless the person chose the other. */
export const LIVE_SPEAKER_MODEL_CAMPPLUS = '3dspeaker-campplus-zh-en'
export const LIVE_SPEAKER_MODEL_TITANET_SMALL = 'nemo-titanet-small-en'
/** Only vectors of this model can be compared with stored voiceprints. */
export const VOICEPRINT_MODEL_ID = LIVE_SPEAKER_MODEL_CAMPPLUS

/** How much speech the vector of a hop describes, and each one of a sample. The thresholds were measured with them. */
export const LIVE_SPEAKER_WINDOW_MS: Milliseconds = 1500
export const SAMPLE_WINDOW_MS: Milliseconds = 3000

/** "Cos" is a cosine: how alike two voices are. */
export interface LiveSpeakerParams {
  hopMs: Milliseconds

  // Unnamed voices
  /** From here on, a window belongs to a voice. */
  joinCos: number
  /** From here on, two voices are one. */
  mergeCos: number
  /** Further ones count as the nearest of them. */
  maxVoices: number

  // People added with a sample
  maxPeople: number
  nameCos: number
  nameMargin: number
  /** While everybody who is expected has been added, a lower likeness is enough, but a clearer lead is asked for. */
  closedNameCos: number
  closedNameMargin: number
  /** How long an unknown voice speaks among known people before we ask who it is. */
  reopenSpeechMs: Milliseconds

  // Stored voiceprints
  /** How long somebody speaks before their voiceprint names them … */
  storedMinSpeechMs: Milliseconds
  /** … or this long without a break, if it is clearly them. */
  storedQuickSpeechMs: Milliseconds
  storedQuickLift: number
  storedQuickMargin: number
  /** From here on, a further voice is somebody who was recognised before. */
  storedSameCos: number
  /** How long somebody else than the person speaks before their voice as a whole is enough. */
  storedCentroidOtherMinSpeechMs: Milliseconds
  /** How far the person's own voiceprint must lead to name a voice as a whole. 1 means never. */
  ownCentroidLead: number
  /** Below this, a window of a recognised voice is shown as somebody else's. */
  boundCos: number
  bindMinWindows: number

  // The timeline
  recolourWindowMs: Milliseconds
  /** How long another voice speaks before the letter changes. */
  switchMinMs: Milliseconds
  timelineKeepMs: Milliseconds
  minHopSpeech: number
  speakingHoldMs: Milliseconds
  /** How long a finished line waits for its letter. */
  labelWaitMs: Milliseconds

  // Voice samples
  sampleMinVoicedMs: Milliseconds
  sampleMinLevelDb: number
  /** Below this, two windows of a sample are two voices. */
  twoVoicesCos: number
  /** From here on, the sample is somebody who was added before. */
  duplicateCos: number
  sampleMaxMs: Milliseconds
}

/**
 * Measured with CAM++ on eight real voices, some of them as through a laptop in a room. What was seen:
 * - 95 of 100 windows are at 0.72 or more to their own voice, and at 0.64 or less to the nearest other one. With a
 *   `joinCos` from 0.60 to 0.64, every voice got one letter.
 * - The sums of two voices are at 0.73 at most.
 * - A voice as a whole is at 0.84 or more to its own voiceprint, and at 0.66 or less to any other.
 * - Two windows of one sample are at 0.58 or more. In a sample with two voices, some are at 0.51 or less.
 */
export const LIVE_SPEAKER_DEFAULTS: LiveSpeakerParams = {
  hopMs: 500,
  joinCos: 0.62,
  mergeCos: 0.78,
  maxVoices: Infinity,
  maxPeople: 12,
  nameCos: 0.68,
  nameMargin: 0.03,
  closedNameCos: 0.65,
  closedNameMargin: 0.06,
  reopenSpeechMs: 8000,
  storedMinSpeechMs: 8000,
  storedQuickSpeechMs: 3000,
  storedQuickLift: 0.08,
  storedQuickMargin: 0.1,
  storedSameCos: 0.75,
  storedCentroidOtherMinSpeechMs: 30_000,
  ownCentroidLead: 1,
  boundCos: 0.45,
  bindMinWindows: 6,
  recolourWindowMs: 10_000,
  switchMinMs: 1000,
  timelineKeepMs: 7_200_000,
  minHopSpeech: 0.3,
  speakingHoldMs: 1000,
  labelWaitMs: 700,
  sampleMinVoicedMs: 4000,
  sampleMinLevelDb: -45,
  twoVoicesCos: 0.55,
  duplicateCos: 0.76,
  sampleMaxMs: 12_000,
}

const LIVE_SPEAKER_MODEL_PARAMS: Record<string, Partial<LiveSpeakerParams> | undefined> = {
  [LIVE_SPEAKER_MODEL_TITANET_SMALL]: { mergeCos: 0.6 },
}

/** What may be overridden, and its lowest and highest value. */
const LIVE_SPEAKER_PARAM_BOUNDS: Partial<Record<keyof LiveSpeakerParams, readonly [number, number]>> = {
  joinCos: [0.2, 0.95],
  mergeCos: [0.2, 0.95],
  nameCos: [0.2, 0.95],
  switchMinMs: [500, 5000],
  storedMinSpeechMs: [1000, 60_000],
}

/** Overrides that are no number within their bounds are ignored. */
export function resolveLiveSpeakerParams(
  embeddingId?: string | null,
  overrides: Record<string, unknown> = {},
): LiveSpeakerParams {
  const allowed = Object.entries(LIVE_SPEAKER_PARAM_BOUNDS).filter(([name, [lowest, highest]]) => {
    const value = overrides[name]
    return typeof value === 'number' && value >= lowest && value <= highest
  })
  return {
    ...LIVE_SPEAKER_DEFAULTS,
    ...LIVE_SPEAKER_MODEL_PARAMS[embeddingId ?? ''],
    ...Object.fromEntries(allowed.map(([name]) => [name, overrides[name]])),
  }
}
