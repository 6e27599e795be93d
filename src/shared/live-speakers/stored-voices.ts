/** How alike a voice must be to a stored voiceprint. The cloud service goes by the same rules. */

export interface VoiceThresholds {
  /** From here on, a voice is recognised. */
  high: number
  /** From here on, a name is suggested. */
  medium: number
}

/**
 * What the account asks for. Measured with five real voices: what is said in a recording is at least 0.76 like the right
 * voice, and at most 0.62 like another.
 */
export const ACCOUNT_VOICE_THRESHOLDS: VoiceThresholds = { high: 0.68, medium: 0.6 }
/** For an account that does not say. */
const DEFAULT_VOICE_THRESHOLDS: VoiceThresholds = { high: 0.62, medium: 0.5 }
const STORED_VOICE_BASE_HIGH = DEFAULT_VOICE_THRESHOLDS.high

/** The thresholds were measured in these languages. In others, voices sound more alike to the model. */
const STORED_VOICE_PLAIN_LANGUAGES: readonly string[] = ['en']
const STORED_VOICE_STRICT_COS = 0.68
/** Among many voiceprints, one that happens to be alike is more likely. */
const STORED_VOICE_STRICT_COS_LARGE = 0.7
const STORED_VOICE_LARGE_GALLERY = 10
const STORED_VOICE_STRICT_MARGIN = 0.1

export interface VoiceMatchRule extends VoiceThresholds {
  /** The lead over every other person. */
  margin: number
}

/** When a stored voiceprint names a live voice. */
export interface StoredVoiceRule {
  nameCos: number
  nameMargin: number
}

export function cleanThresholds(stored?: Partial<VoiceThresholds> | null): VoiceThresholds {
  const high = isCosine(stored?.high) ? stored.high : DEFAULT_VOICE_THRESHOLDS.high
  const medium = isCosine(stored?.medium) ? stored.medium : DEFAULT_VOICE_THRESHOLDS.medium
  return { high, medium: Math.min(medium, high) }
}

export function voiceMatchRule(
  { high, medium }: VoiceThresholds,
  language: string | null | undefined,
  voiceprints: number,
): VoiceMatchRule {
  const [primary = ''] = language?.toLowerCase().split(/[-_]/) ?? []
  if (STORED_VOICE_PLAIN_LANGUAGES.includes(primary)) return { high, medium, margin: 0 }
  const floor = voiceprints >= STORED_VOICE_LARGE_GALLERY ? STORED_VOICE_STRICT_COS_LARGE : STORED_VOICE_STRICT_COS
  const strictHigh = Math.max(high, floor)
  return {
    high: strictHigh,
    medium: Math.min(Math.max(high, medium), strictHigh),
    margin: STORED_VOICE_STRICT_MARGIN,
  }
}

export function storedVoiceRule(
  baseHigh: number | null | undefined,
  language: string | null | undefined,
  voiceprints: number,
): StoredVoiceRule {
  const high = isCosine(baseHigh) ? baseHigh : STORED_VOICE_BASE_HIGH
  const rule = voiceMatchRule({ high, medium: high }, language, voiceprints)
  return { nameCos: rule.high, nameMargin: rule.margin }
}

function isCosine(value: unknown): value is number {
  return typeof value === 'number' && value > 0 && value < 1
}
