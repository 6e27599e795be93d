/** The live sessions whose save sent the words but not the sound. Their WAV is the only copy, although the library lists them. */
import { localStore } from '@renderer/lib/local-store'
import { captureAudioRecoveryFault } from '@renderer/lib/reports/recording'
import { isNonEmptyText, parseJson } from '@shared/json'

const TRANSCRIPT_ONLY_REGISTRY_CAP = 500

export const TRANSCRIPT_ONLY_KEY = 'recordings-transcript-only'

const AREA = 'wav-janitor'

export function markSessionTranscriptOnly(sessionId: string): void {
  const ids = readTranscriptOnlySessions('markSessionTranscriptOnly')
  if (sessionId && ids && !ids.includes(sessionId)) write([...ids, sessionId])
}

export function clearSessionTranscriptOnly(sessionId: string): void {
  const ids = readTranscriptOnlySessions('clearSessionTranscriptOnly')
  if (ids?.includes(sessionId)) write(ids.filter((id) => id !== sessionId))
}

/** Null when the list is damaged. It is then never overwritten, and every WAV counts as marked. */
export function readTranscriptOnlySessions(context: string): string[] | null {
  const stored = parseJson(localStore.read(TRANSCRIPT_ONLY_KEY) ?? '[]')
  if (Array.isArray(stored)) return stored.filter(isNonEmptyText)
  const reason = `stored value is ${typeof stored}, expected array`
  console.warn(`[WavJanitor] read failed (${context}); transcript-only WAV protection cannot be evaluated:`, reason)
  captureAudioRecoveryFault('transcript-only registry unreadable', AREA, { context, reason, key: TRANSCRIPT_ONLY_KEY })
  return null
}

function write(ids: string[]): void {
  if (localStore.writeJson(TRANSCRIPT_ONLY_KEY, ids.slice(-TRANSCRIPT_ONLY_REGISTRY_CAP))) return
  console.warn('[WavJanitor] write failed; this session will NOT be protected:', ids.at(-1))
  captureAudioRecoveryFault('transcript-only registry write failed', AREA, {
    key: TRANSCRIPT_ONLY_KEY,
    count: ids.length,
  })
}
