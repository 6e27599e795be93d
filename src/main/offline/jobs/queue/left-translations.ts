import { randomUUID } from 'node:crypto'
import { insertPostProcessingJob, listPostProcessingJobs } from '@main/database/local/post-processing-queue'
import { listTranscribeJobsByStatus, type TranscribeJobRow } from '@main/database/local/transcribe-queue'
import { listLocalTranslations, normalizeLocalTranslationLanguage } from '@main/database/local/translations'
import type { Db } from '@main/database/statements'
import { parseRecord } from '@main/database/stored-json'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { localIdOf, localIdsOf } from '@shared/recordings/ids'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'

/**
 * A job of an earlier process had stored its recording, and was still translating it. That translation waits from now on
 * among the changes to transcripts. Call it before the job is ended.
 */
export function queueLeftTranslations(db: Db): void {
  for (const job of listTranscribeJobsByStatus(db, ['running'])) {
    const targetLanguage = missingLanguageOf(db, job)
    if (!targetLanguage || !job.client_staging_id) continue
    const transcriptId = localIdOf(job.client_staging_id)
    // It had failed with the file, and waits there already.
    const waiting = listPostProcessingJobs(db, job.user_id, 0)
    if (waiting.some((each) => each.transcript_id === transcriptId && each.target_language === targetLanguage)) continue
    insertPostProcessingJob(db, {
      id: randomUUID(),
      transcript_id: transcriptId,
      user_id: job.user_id,
      toggles_json: JSON.stringify({ toggles: ['translation'], options: { targetLanguage } }),
      target_language: targetLanguage,
      display_name: job.display_name,
      source_text: '',
    })
  }
}

function missingLanguageOf(db: Db, { opts, user_id: userId, client_staging_id: stagingId }: TranscribeJobRow) {
  const target = parseRecord(opts)?.translateTo
  const language = typeof target === 'string' ? qwen3LabelToBcp47Code(target) : null
  const recording = stagingId && getSyncRowByStagingId(db, userId, stagingId)
  if (!language || !recording || recording.trashed_at || recording.language === language) return null
  const stored = listLocalTranslations(db, userId, [stagingId, ...localIdsOf(stagingId)])
  return stored.some((each) => each.language === normalizeLocalTranslationLanguage(language)) ? null : language
}
