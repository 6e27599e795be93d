import { desktop, logFailure } from '@renderer/lib/desktop'
import type { Transcript } from '@renderer/lib/library/entries'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { reconcileBackupsAgainstVisibleList } from './backup-sweep'
import { renewRecoverableCount } from './count'
import { isInUse } from './recoverable-shapes'
import { markSessionStoredOnServer } from './stored-on-server'
import { readTranscriptOnlySessions } from './transcript-only'

type Listed = Partial<Pick<Transcript, 'mediaId' | 'sessionId'>>

/** Deletes the backups and finished WAVs of the recordings that the cloud lists. */
export async function releaseBackups(transcripts: Listed[]): Promise<void> {
  await reconcileBackupsAgainstVisibleList(new Set(transcripts.map(({ mediaId }) => mediaId).filter(isNonEmptyText)))
  const sessions = await desktop.cache
    .getSessions()
    .catch(logFailure('[WavJanitor] sessions cache read failed; streaming-id union unavailable:'))
  const deleted = await cleanupOrphanedCompletedWavs(buildTranscriptSessionIdSet(transcripts, sessions ?? []))
  if (deleted > 0) await renewRecoverableCount()
}

/** A WAV is named by its streaming session, which only the cached session links to a transcript. Many have none. */
function buildTranscriptSessionIdSet(transcripts: Listed[], cachedSessions: unknown[] = []): Set<string> {
  const ids = new Set(transcripts.map(({ sessionId }) => sessionId).filter(isNonEmptyText))
  const transcribed = cachedSessions.filter((session) => isRecord(session) && ids.has(String(session.id)))
  return new Set([...ids, ...transcribed.map(extractStreamingSessionId).filter(isNonEmptyText)])
}

function extractStreamingSessionId(session: unknown): string | null {
  const stored = isRecord(session) ? session.settings : null
  const settings = typeof stored === 'string' ? parseJson(stored) : stored
  return isRecord(settings) && isNonEmptyText(settings.streamingSessionId) ? settings.streamingSessionId : null
}

/** Returns how many were deleted. A WAV that a crash cut short may hold more than the cloud has, and stays. */
async function cleanupOrphanedCompletedWavs(sessionIds: ReadonlySet<string>): Promise<number> {
  const transcriptOnly = readTranscriptOnlySessions('cleanupOrphanedCompletedWavs')
  if (!transcriptOnly) return 0
  let deleted = 0
  for (const { sessionId, state, isDiscardPending } of await desktop.audio.scanOrphans()) {
    const isNeeded = state === 'active' || isDiscardPending || isInUse(sessionId) || transcriptOnly.includes(sessionId)
    if (isNeeded || !sessionIds.has(sessionId)) continue
    const reply = await desktop.audio.cleanupCompletedWav(sessionId).catch(logFailure('[WavJanitor] delete failed:'))
    if (!reply?.deleted) continue
    // Or the recover page would report it as gone.
    markSessionStoredOnServer(sessionId)
    deleted++
  }
  return deleted
}
