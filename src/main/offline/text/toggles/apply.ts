/** Applies the changes that a person chose to a finished transcript, with the language model on this computer. */
import type { ToggleRequest, ToggleResult, ToggleSuccess } from '@bridge/namespaces/transcript'
import type { Db } from '@main/database/statements'
import { AppError } from '@shared/errors'
import type { Qwen3Toggle } from '@shared/post-processing/toggles'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { refusal } from '@shared/results'
import { collapseSpaces } from '@shared/summary/answer-text'
import { rebuildWordsForTranslation, translateSegmentsWithQwen3 } from '@shared/translation/translate-segments'
import { createRunJobs, type LlmRun } from './queue-runner'
import { formatTranslatedSegmentsForFlatRender } from './render'
import { REWRITE_PROGRESS_CAP } from './rewrite-progress'
import {
  findStoredTranslation,
  languageCodeOf,
  readCloudTranslation,
  readShownTranslation,
  readTranscriptSource,
  type TranscriptSource,
} from './source'
import { storeTranslation } from './store'
import { joinTidied, type TidyRequest, tidiedTurns, tidyTranscript } from './tidy'

/**
 * What a run needs besides the request. `clientStagingId` is left out because `Work` takes it from
 * the transcript's own row.
 */
export interface ToggleRun extends Omit<LlmRun, 'clientStagingId'> {
  db: Db
  signal: AbortSignal
  /** Nobody waits for the answer, so a change that can't be stored is refused before the model starts. */
  mustStore?: boolean
  onProgress?(percent: number): void
}

const NO_TEXT = refusal('NO_TEXT', 'This transcript has no text')
const NO_PLACE = refusal('NOT_STORED', 'The original text of a transcript is not changed. Choose a translation.')

/** How much of the run the clean-up before a translation takes. */
const TIDY_SHARE = 0.4
/**
 * The band for a run with a single rewrite. A translation with a clean-up before it splits the
 * same range in two.
 */
const WHOLE_RUN = { from: 0, to: REWRITE_PROGRESS_CAP }

/** Rejects with `CANCELLED` after a cancel. What was stored by then stays; a run stores once, at its end. */
export async function applyQwen3TogglesMulti(run: ToggleRun, request: ToggleRequest): Promise<ToggleResult> {
  const { targetLanguage, targetSection } = request.options
  const isTranslation = request.toggles.includes('translation')
  // The refusals up to the first read need only the request, so they cost neither a query nor a
  // model run.
  if (isTranslation && !targetLanguage?.trim()) {
    return refusal('NO_ACTIVE_TOGGLE', 'targetLanguage is required when translation is selected')
  }
  const ofTranslated = targetSection === 'translated'
  const tidying = request.toggles.filter((toggle) => toggle !== 'translation')
  // Translation does not count as a change to a translated text. `['translation']` alone is
  // refused for the translated section but goes on to `translate` for the original.
  if (tidying.length === 0 && (ofTranslated || !isTranslation)) {
    return refusal('NO_ACTIVE_TOGGLE', 'There is nothing to change')
  }
  // A tidied original is only returned, not stored, so a run that must store has nowhere to put
  // it.
  if (run.mustStore && !ofTranslated && !isTranslation) return NO_PLACE

  // Read outside the `try`, so an error from here reaches the caller unchanged.
  const source = await readTranscriptSource(run.db, run.userId, request.transcriptId)
  const work = new Work(run, request, source, tidying)
  try {
    // The `await` matters: without it a rejection would pass by the `catch` below.
    if (ofTranslated) return await work.tidyTranslation()
    return await (isTranslation ? work.translate() : work.tidyOriginal())
  } catch (error) {
    // Only a failure of the model becomes an answer. Everything else, a cancel included, still
    // rejects.
    if (error instanceof AppError && error.code === 'LLM_FAILED') return refusal('LLM_FAILED', error.message)
    throw error
  }
}

/**
 * One run over one transcript. Its methods share the job runner and take the signal from it, so
 * the model calls and the storing stop on the same cancel.
 */
class Work {
  readonly #jobs

  constructor(
    private readonly run: ToggleRun,
    private readonly request: ToggleRequest,
    private readonly source: TranscriptSource,
    private readonly tidying: Qwen3Toggle[],
  ) {
    const { queue, userId, llmModelId, progressGroup, subject } = run
    const clientStagingId = source.local?.row.client_staging_id
    this.#jobs = createRunJobs({ queue, userId, llmModelId, progressGroup, subject, clientStagingId }, run.signal)
  }

  async translate(): Promise<ToggleResult> {
    const { source, tidying, run } = this
    const language = languageCodeOf(this.request.options.targetLanguage)
    // The earlier check shows only that some text was given, not that it names a known language.
    if (!language) return refusal('NO_ACTIVE_TOGGLE', 'The target language is not known')
    if (!source.segments) return this.#translateFlatText(language)
    if (!source.segments.some(({ text }) => text.trim())) return NO_TEXT

    // With a clean-up, the first 40% of the range belongs to it. Without one, the translation
    // starts at 0.
    const from = tidying.length > 0 ? REWRITE_PROGRESS_CAP * TIDY_SHARE : 0
    const segments = from > 0 ? await this.#tidySegments(source.segments, { from: 0, to: from }) : source.segments
    const { translatedSegments, translationStatus, error } = await translateSegmentsWithQwen3({
      segments,
      sourceLanguage: source.language,
      translateTo: language,
      runBatch: this.#jobs.translateBatch,
      signal: this.#jobs.signal,
      // Maps the translation's own 0 to 100 onto the rest of the range. After a clean-up, 50
      // percent gives 0.4 + 0.6 × 0.5 = 0.7 of the cap.
      onProgress: (percent) => run.onProgress?.(from + ((REWRITE_PROGRESS_CAP - from) * percent) / 100),
    })
    // Checked before the status, so that a cancelled run rejects as cancelled and is not reported
    // as a failed translation.
    this.#jobs.signal.throwIfAborted()
    if (translationStatus === 'failed') throw llmFailed(error)
    // A gap would take the place of a line that is translated already.
    if (translationStatus === 'partial' && findStoredTranslation(run.db, source, language)) throw llmFailed(error)

    const text = formatTranslatedSegmentsForFlatRender(translatedSegments, source.speakerNames)
    await this.#store({ language, segments: translatedSegments, text }, true)
    return { ...this.#success(text), translatedText: text, perSegmentTranslationApplied: true }
  }

  /** Changes the text of a translation, line by line where it has lines. */
  async tidyTranslation(): Promise<ToggleResult> {
    const { run, request, source } = this
    const stored = readShownTranslation(run.db, source, request.options.targetLanguage)
    // A page that queues a job gives the text of the original.
    const givenText = run.mustStore ? null : request.options.transcriptText
    // A record without lines or text shows that a translation exists but its content is not here.
    // It is fetched only if the page gave no text either.
    const isElsewhere = stored && !stored.segments && !stored.text && !givenText?.trim()
    const shown = isElsewhere ? await readCloudTranslation(source, stored.language) : stored
    if (shown?.segments) {
      // Works on the lines and builds the flat text from the result, so the two stored forms
      // agree.
      const segments = await this.#tidySegments(shown.segments)
      const text = formatTranslatedSegmentsForFlatRender(segments, source.speakerNames)
      await this.#store({ ...shown, segments, text }, false)
      return this.#success(text)
    }
    if (!shown && run.mustStore) return refusal('NOT_STORED', 'This transcript has no translation to change')
    // `||` and not `??`, so that an empty stored text also gives way to the text of the page.
    const text = await this.#tidyText(shown?.text || givenText)
    if (text === null) return NO_TEXT
    // With no stored translation there is nothing to replace, and the caller gets the text from
    // the answer alone.
    if (shown) await this.#store({ ...shown, text }, false)
    return this.#success(text)
  }

  /** For a caller who takes the text from the answer: the original itself is never overwritten. */
  async tidyOriginal(): Promise<ToggleResult> {
    const { segments, speakerNames } = this.source
    // Null without lines. The text that the page gave is used then.
    const stored = segments && formatTranslatedSegmentsForFlatRender(segments, speakerNames)
    const text = await this.#tidyText(stored || this.request.options.transcriptText)
    return text === null ? NO_TEXT : this.#success(text)
  }

  /** This computer has no lines of the transcript, only the text that a page gave. */
  async #translateFlatText(language: string): Promise<ToggleResult> {
    // Clean-up and translation go into the same request here, unlike `translate`, which tidies the
    // lines first.
    const text = await this.#tidyText(this.request.options.transcriptText, [...this.tidying, 'translation'])
    if (text === null) return NO_TEXT
    await this.#store({ language, segments: null, text }, true)
    return { ...this.#success(text), translatedText: text }
  }

  /**
   * Null means that there was no text to work on, which the callers turn into a refusal.
   */
  async #tidyText(text: string | null | undefined, toggles = this.tidying): Promise<string | null> {
    if (!text?.trim()) return null
    return joinTidied(await tidyTranscript(text, this.#tidyRequest(toggles, WHOLE_RUN)))
  }

  /**
   * Rewrites all lines as one text, so the model sees them in context, then deals the results back
   * to the lines in order.
   */
  async #tidySegments(segments: TranscriptSegment[], band = WHOLE_RUN): Promise<TranscriptSegment[]> {
    const turns = segments.map(({ text }) => collapseSpaces(text))
    const spoken = turns.filter(Boolean).join('\n\n')
    const tidied = tidiedTurns(await tidyTranscript(spoken, this.#tidyRequest(this.tidying, band)))
    return segments.map((segment, index) => {
      // Blank lines were not sent, so they must not use up a result. For "a", "", "b" the model
      // gets two turns, and the second result belongs to the third line.
      if (!turns[index]) return segment
      const text = tidied.shift() ?? ''
      // The old word times belong to the old words, so new ones are made within the line's
      // unchanged start and end.
      return { ...segment, text, words: rebuildWordsForTranslation(text, segment.start, segment.end) }
    })
  }

  #tidyRequest(toggles: Qwen3Toggle[], band: TidyRequest['band']): TidyRequest {
    const { onProgress } = this.run
    const { targetLanguage } = this.request.options
    return { toggles, targetLanguage, ask: this.#jobs.tidy, signal: this.#jobs.signal, band, onProgress }
  }

  /**
   * `isNew` is true for a translation made by this run and false for a change to one that was
   * there before.
   */
  #store(translation: Parameters<typeof storeTranslation>[2], isNew: boolean): Promise<void> {
    const { db, llmModelId: model } = this.run
    return storeTranslation(db, this.source, translation, { model, signal: this.#jobs.signal, isNew })
  }

  #success(processedText: string): ToggleSuccess {
    return { ok: true, appliedToggles: this.request.toggles, processedText }
  }
}

function llmFailed(reason: string | null): AppError {
  return new AppError('LLM_FAILED', `The translation failed: ${reason}`)
}
