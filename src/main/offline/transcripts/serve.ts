/** What this computer holds of a transcript that a page knows by its cloud id. */
import { transcript } from '@bridge/namespaces/transcript'
import { getDatabase } from '@main/database/connection'
import { getLocalTranslationOverlay } from '@main/database/local/translation-overlays'
import { listLocalTranslations } from '@main/database/local/translations'
import { ownAnswerOr, ownResult } from '@main/database/replies'
import type { Db } from '@main/database/statements'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { isNonEmptyText } from '@shared/json'
import { type IpcResult, NO_USER, refusal } from '@shared/results'
import { resolveLocalFallbackSummary } from './fallback-summary'
import { probeLocalAudioForTranscript } from './local-audio'
import { resolveTranscriptId, UNKNOWN_ID } from './resolve-id'

const MAX_RECORDING_IDS = 10
const ID_REQUIRED = refusal('BAD_INPUT', 'serverTranscriptId is required')

export function serveLocalTranscriptReads(): void {
  serve(transcript, {
    hasLocalAudio: (_, id) =>
      isNonEmptyText(id) ? readOwn((db, userId) => probeLocalAudioForTranscript(db, userId, id)) : ID_REQUIRED,
    getTranslationOverlay: (_, id) =>
      isNonEmptyText(id)
        ? readOwn((db, userId) => ({ overlay: getLocalTranslationOverlay(db, userId, id) }))
        : ID_REQUIRED,
    listLocalTranslations: (_, recordingIds) => {
      const ids = Array.isArray(recordingIds) ? recordingIds.filter(isNonEmptyText).slice(0, MAX_RECORDING_IDS) : []
      if (ids.length === 0) return refusal('BAD_INPUT', 'recordingIds is required')
      return readOwn((db, userId) => ({ translations: listLocalTranslations(db, userId, ids) }))
    },
    resolveTranscriptId: (_, id) =>
      isNonEmptyText(id)
        ? ownAnswerOr(UNKNOWN_ID, transcript.resolveTranscriptId, (db, userId) => resolveTranscriptId(db, userId, id))
        : UNKNOWN_ID,
    getLocalFallbackSummary: async (_, id) => {
      if (!isNonEmptyText(id)) return null
      const reply = await ownResult(transcript.getLocalFallbackSummary, 'QUERY_FAILED', async (db, userId) => ({
        ok: true as const,
        summary: await resolveLocalFallbackSummary(db, userId, id),
      }))
      return reply.ok ? reply.summary : null
    },
  })
}

/** A database error rejects: "nothing is here" would be a wrong answer. */
function readOwn<Data extends object>(read: (db: Db, userId: string) => Data): IpcResult<Data> {
  const userId = getCurrentUserId()
  return userId ? { ok: true, ...read(getDatabase(), userId) } : NO_USER
}
