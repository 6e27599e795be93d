/** Which stretches of a recording tell what its speakers sound like, and which stored voices they match. */
import type { VoiceMatch } from '@main/database/local/voice-matches'
import type { VoiceprintKind } from '@main/database/local/voiceprints'
import type { SpeakerRanges } from '@node/speakers/diarize/protocol'
import { groupBy } from '@shared/group-by'
import type { VoiceMatchRule } from '@shared/live-speakers/stored-voices'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { speakerNameKey, UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import { hasSpeakerOverride } from '@shared/speakers/segment-speakers'
import type { Seconds } from '@shared/time/durations'
import { byStart, lengthOf, roundToMillisecond, type TimeSpan, totalLength } from '@shared/time/spans'
import { secondsScale } from '@shared/time/transcript-units'

const MAX_PAUSE: Seconds = 1
/** In a shorter turn, a neighbour's words weigh too much. */
const VOICE_MATCH_MIN_TURN_SEC: Seconds = 1.5
/** From five seconds on, every voice that was measured was nearer to its own voiceprint than to any other. */
const VOICE_MATCH_MIN_SPEECH_SEC: Seconds = 5
const VOICE_MATCH_MAX_LABELS = 12
const VOICE_MATCH_TOTAL_SECONDS: Seconds = 180
const VOICE_MATCH_MAX_SECONDS_PER_SPEAKER: Seconds = 30
const MAX_RANGES_PER_SPEAKER = 12

interface Turn extends TimeSpan {
  label: string
}

/** How alike a speaker and a stored voice are. */
export interface VoiceScore {
  label: string
  profileId: string
  /** Several voiceprints of one person share it. */
  person: string | null
  name: string
  kind: VoiceprintKind
  score: number
}

/** Lines that the person gave to somebody else tell nothing of the speaker's voice. */
export function readVoiceTurns(segments: readonly TranscriptSegment[], duration?: Seconds): Turn[] {
  const scale = secondsScale(segments, duration)
  const turns: Turn[] = []
  for (const segment of segments) {
    const label = segment.speaker?.trim() ?? ''
    const [start, end] = [segment.start * scale, segment.end * scale]
    if (['', UNKNOWN_SPEAKER, 'PENDING'].includes(speakerNameKey(label)) || !(end > start)) continue
    if (hasSpeakerOverride(segment)) continue
    const last = turns.at(-1)
    if (last?.label === label && start - last.end < MAX_PAUSE) last.end = Math.max(last.end, end)
    else turns.push({ label, start, end })
  }
  return turns
}

/** The longest turns of those who say enough, most talkative first. */
export function selectVoiceRanges(turns: readonly Turn[]): SpeakerRanges[] {
  const usable = turns.filter((turn) => lengthOf(turn) >= VOICE_MATCH_MIN_TURN_SEC)
  const speakers = [...groupBy(usable, ({ label }) => label)]
    .map(([id, own]) => ({ id, own, seconds: totalLength(own) }))
    .filter(({ seconds }) => seconds >= VOICE_MATCH_MIN_SPEECH_SEC)
    .sort((a, b) => b.seconds - a.seconds)
    .slice(0, VOICE_MATCH_MAX_LABELS)
  const share = Math.floor(VOICE_MATCH_TOTAL_SECONDS / Math.max(1, speakers.length))
  const budget = Math.min(VOICE_MATCH_MAX_SECONDS_PER_SPEAKER, share)
  return speakers.map(({ id, own }) => ({ id, ranges: longestFirst(own, budget) }))
}

function longestFirst(turns: Turn[], budget: Seconds): [Seconds, Seconds][] {
  const ranges: TimeSpan[] = []
  let left = budget
  for (const turn of turns.toSorted((a, b) => lengthOf(b) - lengthOf(a))) {
    if (left < VOICE_MATCH_MIN_TURN_SEC || ranges.length === MAX_RANGES_PER_SPEAKER) break
    const seconds = Math.min(lengthOf(turn), left)
    ranges.push({ start: turn.start, end: turn.start + seconds })
    left -= seconds
  }
  return ranges.sort(byStart).map(({ start, end }) => [roundToMillisecond(start), roundToMillisecond(end)])
}

/** Gives each speaker one person at most, and each person one speaker, best likeness first. */
export function greedyAssign(scores: readonly VoiceScore[], { high, medium, margin }: VoiceMatchRule): VoiceMatch[] {
  const matches: (VoiceMatch & { taken: string })[] = []
  for (const score of scores.toSorted((a, b) => b.score - a.score)) {
    const { label, name, kind, profileId } = score
    const taken = `${connectionOf(label)} ${personOf(score)}`
    const lead = Number((score.score - bestOfOthers(score, scores)).toFixed(3))
    if (score.score < medium || (margin > 0 && lead < margin)) continue
    if (matches.some((match) => match.label === label || match.taken === taken)) continue
    const confidence = score.score >= high ? 'high' : 'medium'
    const clear = kind === 'invitee' ? isClearVoiceMatch(score, scores, high) : undefined
    matches.push({ label, name, kind, profileId, score: score.score, confidence, ...(clear && { clear }), taken })
  }
  return matches.map(({ taken: _, ...match }) => match)
}

/** Whether nobody else could be this speaker, and this person no other speaker. */
export function isClearVoiceMatch(match: VoiceScore, scores: readonly VoiceScore[], high: number): boolean {
  return !scores.some((other) => {
    const isRival = other.label === match.label && personOf(other) !== personOf(match)
    const isTwin = other.label !== match.label && personOf(other) === personOf(match)
    return other.score >= high && (isRival || (isTwin && connectionOf(other.label) === connectionOf(match.label)))
  })
}

function bestOfOthers(score: VoiceScore, scores: readonly VoiceScore[]): number {
  const others = scores.filter((other) => other.label === score.label && personOf(other) !== personOf(score))
  return Math.max(-1, ...others.map((other) => other.score))
}

function personOf({ person, profileId }: VoiceScore): string {
  return person ? `person ${person}` : `voice ${profileId}`
}

/** A live stream that was connected anew starts its labels again, so `0:A` and `1:B` can be one person. */
function connectionOf(label: string): string {
  return /^\d+:/.exec(label)?.[0] ?? ''
}
