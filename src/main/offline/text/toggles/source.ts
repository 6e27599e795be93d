/** What this computer has of a transcript: a recording made here, or the cached copy of one in the cloud. */
import { requestCloud } from '@main/cloud/client'
import { getCachedTranscriptDetail } from '@main/database/cache/cached-transcripts'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { listLocalTranslations, normalizeLocalTranslationLanguage } from '@main/database/local/translations'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { findCopyOfTranscript, findRecordingHere, type RecordingHere } from '@main/offline/recordings/here'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import type { TurnTranslationReply } from '@shared/cloud/translations'
import { AppError, errorCode } from '@shared/errors'
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { stagingIdOf } from '@shared/recordings/ids'
import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { readSpeakerNames, type SpeakerNames } from '@shared/speakers/names'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'

export interface TranscriptSource {
  userId: UserId
  /** Its translations are stored under this id: the staging id, or that of the cloud transcript. */
  recordingId: string
  /** With the staging id of a recording that is in the cloud by now: earlier translations are stored under that. */
  recordingIds: string[]
  /** Of a recording that is on this computer. */
  local: { row: RecordingHere; file: StagingTranscript } | null
  /** Null when only a page has its text. */
  segments: TranscriptSegment[] | null
  language: string | null
  speakerNames: SpeakerNames
  detail: Record<string, unknown> | null
}

/** Throws `NOT_FOUND` for a recording of this computer that was deleted. */
export async function readTranscriptSource(db: Db, userId: UserId, transcriptId: string): Promise<TranscriptSource> {
  const stagingId = stagingIdOf(transcriptId)
  const named = getSyncRowByStagingId(db, userId, stagingId ?? asStagingId(transcriptId))
  if (!named && stagingId) {
    // It may have gone to the cloud since the job was queued.
    const inAccount = findSyncedTranscriptIdForStagingId(db, userId, stagingId)
    if (inAccount) return readTranscriptSource(db, userId, inAccount)
    throw new AppError('NOT_FOUND', 'The recording was deleted')
  }
  if (named) {
    const file = await readStagingFile(named.staging_json_path, named.client_staging_id)
    return {
      userId,
      recordingId: named.client_staging_id,
      recordingIds: [named.client_staging_id],
      local: { row: named, file },
      segments: coerceAlignedSegments(file.originalSegments) ?? coerceAlignedSegments(file.segments),
      language: file.language ?? named.language,
      speakerNames: readSpeakerNames(file.speakerNames),
      detail: null,
    }
  }

  const detail = getCachedTranscriptDetail(db, userId, transcriptId)
  const copy =
    findCopyOfTranscript(db, userId, transcriptId) ??
    (detail && findRecordingHere(db, userId, resolveStagingIdFromCachedDetail(detail) ?? asStagingId('')))
  const local = copy && (await readLocalCopy(copy))
  return {
    userId,
    recordingId: transcriptId,
    recordingIds: copy ? [transcriptId, copy.client_staging_id] : [transcriptId],
    local,
    // No page has read it in the cloud yet: then it is as it was sent.
    segments:
      cloudSegments(detail?.originalSegments) ??
      cloudSegments(detail?.segments) ??
      coerceAlignedSegments(local?.file.segments),
    language: typeof detail?.language === 'string' ? detail.language : (local?.file.language ?? null),
    speakerNames: detail ? speakerNamesOf(detail) : readSpeakerNames(local?.file.speakerNames),
    detail,
  }
}

export interface ShownTranslation {
  /** A code of `qwen3LabelToBcp47Code`. */
  language: string
  segments: TranscriptSegment[] | null
  text: string
}

/** The translation into `targetLanguage`, or else the latest one. Its text is empty when only a page has it. */
export function readShownTranslation(
  db: Db,
  source: TranscriptSource,
  targetLanguage: string | null | undefined,
): ShownTranslation | null {
  const { local, detail } = source
  const language = languageCodeOf(targetLanguage) ?? languageCodeOf(local?.file.translatedTo ?? detail?.translatedTo)
  if (!language) return null
  const stored = findStoredTranslation(db, source, language)
  if (stored) {
    return { language, segments: coerceAlignedSegments(stored.translatedSegments), text: stored.translatedText }
  }
  const file = local?.file.translatedTo === language ? local.file : null
  return { language, segments: coerceAlignedSegments(file?.translatedSegments), text: file?.translatedText ?? '' }
}

export function findStoredTranslation(db: Db, { userId, recordingIds }: TranscriptSource, language: string) {
  const stored = listLocalTranslations(db, userId, recordingIds)
  return stored.find((each) => each.language === normalizeLocalTranslationLanguage(language))
}

/** One that the cloud has made, which this computer does not know. Null when it cannot be read. */
export async function readCloudTranslation(
  { userId, recordingId }: TranscriptSource,
  language: string,
): Promise<ShownTranslation | null> {
  const path = `/api/v1/protected/transcripts/${encodeURIComponent(recordingId)}/turn-translations/${language}` as const
  try {
    const { translation } = (await requestCloud(path, { owner: userId })) as TurnTranslationReply
    const segments = coerceAlignedSegments(translation.turns)
    return segments || translation.text ? { language, segments, text: translation.text ?? '' } : null
  } catch {
    return null
  }
}

/** Also takes the form in which translations are stored, as in `en-uk`. */
export function languageCodeOf(label: unknown): string | null {
  if (typeof label !== 'string') return null
  return qwen3LabelToBcp47Code(label) ?? qwen3LabelToBcp47Code(label.replaceAll('-', '_'))
}

/** A synced recording keeps the name under which this computer sent it, whatever title the cloud gives it. */
function resolveStagingIdFromCachedDetail(detail: Record<string, unknown>): StagingId | null {
  const name = typeof detail.stagingName === 'string' ? detail.stagingName : detail.title
  const id = typeof name === 'string' && /^offline-((?:oc1-)?[0-9a-f-]+)$/.exec(name)?.[1]
  return id ? asStagingId(id) : null
}

/** Null for what is no list, or holds no line. */
function coerceAlignedSegments(list: unknown): TranscriptSegment[] | null {
  if (!Array.isArray(list)) return null
  const segments = list.filter(isRecord).map((segment) => ({
    ...segment,
    text: textOf(segment.text),
    start: numberOf(segment.start),
    end: numberOf(segment.end),
    speaker: textOf(segment.speaker),
  }))
  return segments.length > 0 ? segments : null
}

/** The cloud counts in milliseconds, and words of its own follow the text that they belong to. */
function cloudSegments(list: unknown): TranscriptSegment[] | null {
  const segments = coerceAlignedSegments(list)
  return (
    segments?.map(({ start, end, ...segment }) => ({
      ...segment,
      start: start / 1000,
      end: end / 1000,
      words: undefined,
    })) ?? null
  )
}

async function readLocalCopy(row: RecordingHere): Promise<TranscriptSource['local']> {
  try {
    return { row, file: await readStagingFile(row.staging_json_path, row.client_staging_id) }
  } catch (error) {
    if (errorCode(error) === 'NOT_FOUND' || errorCode(error) === 'READ_FAILED') return null
    throw error
  }
}

function speakerNamesOf(detail: Record<string, unknown>): SpeakerNames {
  const speakers = Array.isArray(detail.speakers) ? detail.speakers.filter(isRecord) : []
  return readSpeakerNames(Object.fromEntries(speakers.map(({ label, displayName }) => [label, displayName])))
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

function numberOf(value: unknown): number {
  return typeof value === 'number' ? value : 0
}
