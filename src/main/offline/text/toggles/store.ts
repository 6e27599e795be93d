import { keepLegacyTranslation, upsertLocalTranslation } from '@main/database/local/translations'
import type { Db } from '@main/database/statements'
import { setTranslatedTo } from '@main/database/sync/pending-sync'
import { emitTranslationStored } from '@main/offline/recordings/changes'
import { findRecordingHere } from '@main/offline/recordings/here'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { toTabSegments } from './render'
import type { ShownTranslation, TranscriptSource } from './source'

const log = createLogger('qwen3-toggle-apply')

/** The model takes minutes, and two lines that start at the same time are the same line. */
const SAME_START_SECONDS = 0.002

interface StoreOptions {
  model: string
  signal: AbortSignal
  /** Whether it becomes the recording's translation, or only changes the one of its language. */
  isNew: boolean
}

/**
 * Stores a translation as a language tab of the transcript, and in the file of a recording of this computer. Throws when
 * the recording was deleted or cut meanwhile, and after a cancel; then nothing is stored.
 */
export async function storeTranslation(
  db: Db,
  source: TranscriptSource,
  translation: ShownTranslation,
  options: StoreOptions,
): Promise<void> {
  await storeTabAndFile(db, source, translation, options)
  const { userId, recordingId } = source
  if (options.isNew) emitTranslationStored({ userId, recordingId, language: translation.language })
}

async function storeTabAndFile(
  db: Db,
  source: TranscriptSource,
  translation: ShownTranslation,
  { model, signal, isNew }: StoreOptions,
): Promise<void> {
  const { userId, recordingId, local } = source
  const { language, segments, text } = translation
  const storeTab = () => {
    signal.throwIfAborted()
    const tab = { recordingId, language, translatedText: text, model }
    const isStored = upsertLocalTranslation(db, userId, {
      ...tab,
      translatedSegments: segments && toTabSegments(segments),
    })
    if (!isStored) throw new AppError('NOT_STORED', 'The translation could not be stored')
  }
  if (!local) return storeTab()

  const { staging_json_path: path, client_staging_id: stagingId } = local.row
  let isTabStored = false
  try {
    await changeStagingFile(path, stagingId, (file) => {
      if (!findRecordingHere(db, userId, stagingId)) throw new AppError('NOT_FOUND', 'The recording was deleted')
      const isSame = hasSameLines(file, source.segments ?? [])
      if (!isSame && recordingId === stagingId) {
        throw new AppError('CHANGED', 'The transcript was cut or replaced meanwhile. Try again.')
      }
      const isOfFile = isSame && (isNew || file.translatedTo === language)
      if (isOfFile && file.translatedTo !== language) keepEarlierTranslation(db, source, file)
      storeTab()
      isTabStored = true
      if (!isOfFile) return null
      setTranslatedTo(db, userId, stagingId, language)
      return { ...file, translatedText: text, translatedSegments: segments ?? undefined, translatedTo: language }
    })
  } catch (error) {
    // The tab is what the person sees. The copy in the file is for the way to the cloud.
    if (!isTabStored) throw error
    log.warn(`the translation of ${stagingId} was not copied into its file:`, error)
  }
}

/** From before there was one for each language. */
function keepEarlierTranslation(db: Db, { userId }: TranscriptSource, file: StagingTranscript): void {
  if (!file.translatedTo) return
  try {
    keepLegacyTranslation(db, userId, {
      recordingId: file.clientStagingId,
      language: file.translatedTo,
      translatedText: file.translatedText,
      translatedSegments: file.translatedSegments && toTabSegments(file.translatedSegments),
    })
  } catch (error) {
    log.warn('keeping the earlier translation as its own tab failed (non-fatal):', error)
  }
}

function hasSameLines(file: StagingTranscript, segments: TranscriptSegment[]): boolean {
  const lines = file.originalSegments?.length ? file.originalSegments : file.segments
  return (
    lines.length === segments.length &&
    lines.every(({ start }, index) => Math.abs(start - (segments[index]?.start ?? 0)) < SAME_START_SECONDS)
  )
}
