/**
 * A recording that is in the account is corrected there. Before a model here writes something of it, its copy on this
 * computer learns the words, names, title, summary and chapters of the account.
 */
import { requestCloud } from '@main/cloud/client'
import { getCachedTranscriptDetail } from '@main/database/cache/cached-transcripts'
import { getArrivalTime } from '@main/database/local/audio-paths'
import { readLocalChaptersForReader, saveLocalChapters } from '@main/database/local/chapters'
import { getLocalEnrichment, saveLocalEnrichment } from '@main/database/local/enrichment'
import { readLateWriting } from '@main/database/local/late-writing'
import type { Db } from '@main/database/statements'
import { createLogger } from '@node/log'
import { CLOUD_MODEL_ID } from '@shared/cloud/ai'
import type { TranscriptNotes } from '@shared/cloud/meetings'
import type { TranscriptDetail, TranscriptReply } from '@shared/cloud/transcripts'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { readChapters } from '@shared/recordings/chapters'
import { cloudSegmentsToLocal, mergeCloudSpeakerNames } from './cloud-transcript'
import type { RecordingHere } from './here'
import { forgetReplacedSummary } from './redo-backup'
import { changeStagingFile } from './staging-file'

const log = createLogger('local-recordings')

/** Never rejects: what cannot be learned stays as it was. */
export async function catchUpWithAccount(db: Db, recording: RecordingHere): Promise<void> {
  const { user_id: userId, client_staging_id: stagingId, server_transcript_id: transcriptId } = recording
  // A recording without a transcript id in the account has nothing to learn from there.
  if (!transcriptId) return
  try {
    // Read before the staging file is touched: if neither the account nor the cache has a usable
    // copy, this throws and nothing is changed.
    const detail = await readDetail(db, userId, transcriptId)
    await changeStagingFile(recording.staging_json_path, stagingId, (file) => {
      const segments = cloudSegmentsToLocal(detail.segments, file.durationSeconds ?? detail.duration)
      // An account copy without usable lines must not wipe the local ones. The summary and
      // chapters are still taken over below.
      if (segments.length === 0) return file
      const speakerNames = mergeCloudSpeakerNames(detail.speakers, {}, segments)
      // These belong to the lines being replaced. Set to undefined after the spread of `file`,
      // they can't survive beside the new segments.
      const derived = { text: undefined, words: undefined, vocabularyAutoApplied: undefined }
      const { trim: trimInAccount, fileName } = detail
      // `||` rather than `??`, so an empty file name in the account keeps the local title too.
      return { ...file, ...derived, segments, speakerNames, trimInAccount, title: fileName || file.title }
    })
    await keepWriting(db, recording, transcriptId, detail)
  } catch (error) {
    log.warn(`${stagingId} stays as it was sent: ${errorMessage(error)}`)
  }
}

/**
 * What the person typed, as the account has it: it may have been edited on another computer since. Null when the account
 * has none or cannot be asked. Never rejects.
 */
export async function readOwnNotesInAccount(recording: RecordingHere): Promise<string | null> {
  const { user_id: userId, client_staging_id: stagingId, server_transcript_id: transcriptId } = recording
  if (!transcriptId) return null
  try {
    const reply = (await requestCloud(`${pathOf(transcriptId)}/notes`, { owner: userId })) as {
      notes: TranscriptNotes | null
    }
    // No notes and a failed request both end as null, so the caller can't tell them apart; only
    // the failure leaves a line in the log.
    return reply.notes?.contentMarkdown ?? null
  } catch (error) {
    log.warn(`the notes of ${stagingId} are read as this computer has them: ${errorMessage(error)}`)
    return null
  }
}

function pathOf(transcriptId: string) {
  // The id is encoded so that a slash or question mark in it can't alter the path of the request.
  return `/api/v1/protected/transcripts/${encodeURIComponent(transcriptId)}` as const
}

/** Without a connection, as a page saw it last. */
async function readDetail(db: Db, userId: UserId, transcriptId: string): Promise<TranscriptDetail> {
  try {
    return ((await requestCloud(pathOf(transcriptId), { owner: userId })) as TranscriptReply).transcript
  } catch (error) {
    const kept = getCachedTranscriptDetail(db, userId, transcriptId)
    // The cached value is untyped, so its shape is checked as far as the list of segments.
    // Otherwise the first error goes on to the caller, which logs it and leaves the recording
    // alone.
    if (isRecord(kept) && Array.isArray(kept.segments)) return kept as unknown as TranscriptDetail
    throw error
  }
}

/** So that Undo leads back to it. */
async function keepWriting(
  db: Db,
  { user_id: userId, client_staging_id: stagingId }: RecordingHere,
  transcriptId: string,
  detail: TranscriptDetail,
): Promise<void> {
  // A summary or chapters found here take precedence: each one that exists keeps the account's
  // counterpart from being stored below.
  const late = readLateWriting(db, userId, transcriptId)
  const generatedAt = getArrivalTime(db, userId, transcriptId) ?? 0
  const { summaryMarkdown, actionItems = [] } = detail
  if (summaryMarkdown?.trim() && !late?.summary) {
    const known = getLocalEnrichment(db, stagingId)
    // Equal text means that the local row already holds this summary, so its other fields and its
    // model id are kept. A different text counts as written by the cloud model.
    const isSame = known?.summaryMarkdown === summaryMarkdown
    // Order matters: `known` is spread first, so the account's values win over it. `isSame` is
    // true only when `known` exists, since the account's text is not blank here. The action items
    // are stored without their `key`.
    saveLocalEnrichment(db, {
      ...(isSame && known),
      stagingId,
      summaryMarkdown,
      oneLinerSummary: detail.oneLinerSummary,
      suggestedTranscriptName: detail.suggestedTranscriptName,
      sentimentMarkdown: detail.sentimentMarkdown ?? known?.sentimentMarkdown,
      topicLabels: detail.topicLabels,
      parsedActionItems: actionItems.map(({ key: _, ...item }) => item),
      modelId: isSame ? known.modelId : CLOUD_MODEL_ID,
      generatedAt,
      syncedToCloudAt: Date.now(),
    })
    // Comes after the account's summary is stored, and is skipped when the text was the same.
    if (!isSame) await forgetReplacedSummary(stagingId)
  }
  const chapters = readChapters(detail, detail.duration)
  // Without chapters in the account the local ones stay, instead of being replaced by an empty
  // list.
  if (chapters.length === 0 || late?.chapters) return
  // Read before the save below replaces these chapters. A chapter without a gist takes the local
  // summary with exactly the same start: one at 120 finds that of 120, while one at 121 gets an
  // empty text.
  const summaries = new Map(readLocalChaptersForReader(db, stagingId).map(({ start, summary }) => [start, summary]))
  saveLocalChapters(db, {
    stagingId,
    chapters: chapters.map(({ start, end, title, gist, isUncut }) => {
      return { start, end, headline: title, summary: gist ?? summaries.get(start) ?? '', isUncut }
    }),
    generatedAt,
    modelId: CLOUD_MODEL_ID,
  })
}
