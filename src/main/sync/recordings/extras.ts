/** The chapters and translations that were made here, for the recording's copy in the cloud. */

import type { LocalTranslation } from '@bridge/namespaces/transcript'
import { type LocalChapter, readLocalChaptersForReader } from '@main/database/local/chapters'
import { listLocalTranslations } from '@main/database/local/translations'
import type { Db } from '@main/database/statements'
import { createLogger } from '@node/log'
import type { LocalChapterUpload } from '@shared/cloud/local-recordings'
import type { LocalTranslationUpload, TurnTranslations } from '@shared/cloud/translations'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { localIdsOf } from '@shared/recordings/ids'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'
import type { SyncedRecording } from '../meeting-notes'
import type { CopyRequest } from './speaker-names'

const log = createLogger('cloud-sync-extras')

export const SYNC_EXTRAS_PUSHED_EVENT = 'sync-extras-pushed'

const MAX_CLOUD_CHAPTERS = 200
const MAX_HEADLINE_CHARS = 500
const MAX_SUMMARY_CHARS = 5000

type Turns = NonNullable<LocalTranslationUpload['turns']>

interface SyncExtras {
  chapters: LocalChapterUpload[]
  translations: LocalTranslation[]
  segments: TranscriptSegment[]
}

export function readSyncExtras(
  db: Db,
  userId: UserId,
  { clientStagingId, serverTranscriptId }: SyncedRecording,
  segments: TranscriptSegment[],
): SyncExtras {
  const ids = [clientStagingId, ...localIdsOf(clientStagingId), serverTranscriptId]
  let translations: LocalTranslation[] = []
  try {
    translations = listLocalTranslations(db, userId, ids)
  } catch (error) {
    log.warn(`local translations unreadable for ${clientStagingId}:`, errorMessage(error))
  }
  return { chapters: chaptersForCloud(readLocalChaptersForReader(db, clientStagingId)), translations, segments }
}

export function chaptersForCloud(chapters: LocalChapter[]): LocalChapterUpload[] {
  return chapters
    .filter(({ start, end, headline }) => Number.isFinite(start) && Number.isFinite(end) && headline.trim())
    .slice(0, MAX_CLOUD_CHAPTERS)
    .map(({ start, end, headline, summary = '', isUncut }) => ({
      start: Math.max(0, start),
      end: Math.max(0, end),
      headline: headline.trim().slice(0, MAX_HEADLINE_CHARS),
      summary: summary.slice(0, MAX_SUMMARY_CHARS),
      isUncut,
    }))
}

/** Null when the translation has not one line for each line of the transcript: its words would stand beside others. */
export function translationTurns(
  { translatedSegments }: Pick<LocalTranslation, 'translatedSegments'>,
  segments: TranscriptSegment[],
): Turns | null {
  if (!translatedSegments?.length || translatedSegments.length !== segments.length) return null
  return segments.map((segment, i) => {
    const translated: Partial<Record<string, unknown>> = isRecord(translatedSegments[i]) ? translatedSegments[i] : {}
    const start = firstNumber(segment.start, translated.start, 0)
    return {
      i,
      speaker: [segment.speaker, translated.speaker].find((speaker) => typeof speaker === 'string') ?? null,
      start,
      end: firstNumber(segment.end, translated.end, start),
      source: segment.text ?? '',
      text: typeof translated.text === 'string' ? translated.text : null,
    }
  })
}

/** Rejects when a request fails. */
export async function pushSyncExtras(
  request: CopyRequest,
  { chapters, translations, segments }: SyncExtras,
): Promise<void> {
  // Those that the copy has are the later ones.
  if (chapters.length > 0) await request('POST', '/chapters', { chapters, replace: false })
  if (translations.length === 0) return
  const present = ((await request('GET', '/turn-translations')) as TurnTranslations).translations
  const languages = new Set(present.map(({ language }) => language))
  for (const translation of translations) {
    const language = qwen3LabelToBcp47Code(translation.language)
    const turns = translationTurns(translation, segments)
    if (!language || !turns || languages.has(language)) continue
    await request('PUT', `/turn-translations/${encodeURIComponent(language)}/local`, { turns })
  }
}

function firstNumber(...values: unknown[]): number {
  return Math.max(0, values.find((value): value is number => Number.isFinite(value)) ?? 0)
}
