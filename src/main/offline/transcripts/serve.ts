/** What this computer holds of a transcript that a page knows by its cloud id. */

import { transcript } from '@bridge/namespaces/transcript'
import { id } from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import { readLateWriting } from '@main/database/local/late-writing'
import { getLocalTranslationOverlay } from '@main/database/local/translation-overlays'
import { listLocalTranslations } from '@main/database/local/translations'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { lenientArray } from '@shared/schemas'
import * as z from 'zod'
import { resolveLocalFallbackSummary } from './fallback-summary'
import { probeLocalAudioForTranscript } from './local-audio'
import { resolveTranscriptId, stagingIdForTranscript, UNKNOWN_ID } from './resolve-id'

const MAX_RECORDING_IDS = 10

const serverTranscriptId = z.string('serverTranscriptId is required').min(1)
const recordingIds = lenientArray(id)
  .catch([])
  .transform((ids) => ids.slice(0, MAX_RECORDING_IDS))
  .refine((ids) => ids.length > 0, 'recordingIds is required')

/** The `ok` replies reject on a database error: "nothing is here" would be wrong. */
export function startLocalTranscripts(): void {
  serve(transcript, {
    hasLocalAudio: { args: [serverTranscriptId], run: okReply(forUser(probeLocalAudioForTranscript)) },
    getTranslationOverlay: {
      args: [serverTranscriptId],
      run: okReply(forUser((db, userId, id) => ({ overlay: getLocalTranslationOverlay(db, userId, id) }))),
    },
    listLocalTranslations: {
      args: [recordingIds],
      run: okReply(
        forUser((db, userId, ids) => {
          // A recording of this computer keeps its translations under its staging id, also once the cloud has it.
          const stagingIds = ids.flatMap((id) => stagingIdForTranscript(db, userId, id) ?? [])
          return { translations: listLocalTranslations(db, userId, [...ids, ...stagingIds]) }
        }),
      ),
    },
    resolveTranscriptId: { args: [id], run: valueOr(UNKNOWN_ID, forUser(resolveTranscriptId)) },
    getLateWriting: { args: [id], run: valueOr(null, forUser(readLateWriting)) },
    getLocalFallbackSummary: { args: [id], run: valueOr(null, forUser(resolveLocalFallbackSummary)) },
  })
}
