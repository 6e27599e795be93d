/** The words of each preview, until the editor has a transcript of the finished file. */
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { LiveTranscriptFallback } from '@shared/recordings/live-fallback'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { answerWithin } from '@shared/time/time-limit'

const WAIT_MS = 10 * SECOND

const transcripts = new Map<string, Promise<LiveTranscriptFallback | null>>()
onSignOutCleanup(() => transcripts.clear())

interface WaitOptions {
  waitMs?: Milliseconds
  /** Of the finished file, which may go on after the last words. */
  recordingDurationSec?: Seconds
}

export function rememberScreenLiveTranscript(
  sessionId: string,
  transcript: Promise<LiveTranscriptFallback | null>,
): void {
  transcripts.set(sessionId, transcript)
}

/** Null when there is none, or none in time. */
export async function screenLiveTranscriptFor(
  sessionId: string,
  { waitMs = WAIT_MS, recordingDurationSec = 0 }: WaitOptions = {},
): Promise<LiveTranscriptFallback | null> {
  const remembered = transcripts.get(sessionId)
  const transcript = remembered ? await answerWithin(remembered, waitMs) : null
  if (!transcript || !Number.isFinite(recordingDurationSec) || recordingDurationSec <= 0) return transcript
  const lastEnd = Math.max(...transcript.segments.map(({ end }) => end))
  return { ...transcript, durationSeconds: Math.max(recordingDurationSec, lastEnd) }
}

/** After a trim its times no longer match the file. */
export function forgetScreenLiveTranscript(sessionId: string): void {
  transcripts.delete(sessionId)
}
