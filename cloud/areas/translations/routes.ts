/** Translations of a recording, turn by turn. Readers of a shared recording see them; its owner makes and removes them. */
import { userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { requireOwnTranscript, requireTranscript } from '@cloud/areas/transcripts/access'
import { readBody, text } from '@cloud/http/input'
import { invalid, notFound, Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { TranscriptDetail, TranscriptTrim } from '@shared/cloud/transcripts'
import {
  MAX_TRANSLATIONS,
  type SavedTranslation,
  type StartedTranslation,
  TRANSLATION_LIMIT,
  type TurnTranslationReply,
  type TurnTranslationSummary,
  type TurnTranslations,
} from '@shared/cloud/translations'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { qwen3LabelToBcp47Code } from '@shared/translation/language-codes'
import * as z from 'zod'
import type { TranslationQueue } from './translation-queue'
import {
  deleteTranslation,
  findTranslation,
  listTranslations,
  replyOf,
  type StoredTranslation,
  saveTranslation,
  storedTurn,
  turnsOf,
} from './translations'

const MAX_TEXT_LENGTH = 10_000_000
const uploadedTurn = storedTurn.extend({ i: z.number().int().min(0) })

export function translationRoutes(model: LanguageModel, queue: TranslationQueue) {
  return userRouter()
    .get('/transcripts/:id/turn-translations', (c) => {
      const transcript = requireTranscript(c, c.req.param('id'))
      const withText = c.req.query('include') === 'text'
      const translations = listTranslations(c.var.store, transcript).map((each) =>
        summaryOf(each, transcript.trim, withText),
      )
      return c.json<TurnTranslations>({ translations, limit: MAX_TRANSLATIONS, canCreate: transcript.isOwner })
    })

    .post('/transcripts/:id/turn-translations', async (c) => {
      const body = await readBody(c, { language: text(50, 1), mode: z.enum(['new', 'retry']).default('new') })
      const transcript = requireOwnTranscript(c, c.req.param('id'))
      const { id, status, trim } = transcript
      const { store } = c.var
      const language = readLanguage(body.language)
      const existing = findShown(store, transcript, language)
      const goesOn = existing?.status === 'failed' && body.mode === 'retry'
      if (!existing || goesOn) {
        model.of(c.var.user.id).requireName()
        if (status !== 'completed') throw new Refusal(409, 'NOT_COMPLETED', FAILURE_SENTENCES.recordingUnfinished)
        const turns = existing?.turns ?? turnsOf(store, id)
        if (turns.length === 0) throw new Refusal(409, 'NO_TRANSCRIPT', FAILURE_SENTENCES.recordingWordless)
        assertRoom(store, transcript, existing)
        saveTranslation(store, { transcriptId: id, language, status: 'queued', turns, text: null })
        queue.resume()
      }
      const translation = summaryOf(requireShown(store, transcript, language), trim)
      return c.json<StartedTranslation>({ started: !existing || goesOn, translation })
    })

    .put('/transcripts/:id/turn-translations/:language/local', async (c) => {
      const body = await readBody(c, {
        text: text(MAX_TEXT_LENGTH).optional(),
        turns: z.array(uploadedTurn).optional(),
      })
      const transcript = requireOwnTranscript(c, c.req.param('id'))
      const { id, trim } = transcript
      const { store } = c.var
      const language = readLanguage(c.req.param('language'))
      const existing = findShown(store, transcript, language)
      const turns = body.turns?.toSorted((a, b) => a.i - b.i).map(({ i: _, ...turn }) => turn) ?? null
      if (!turns?.length && !body.text?.trim()) throw invalid('The translation is empty')
      assertRoom(store, transcript, existing)
      saveTranslation(store, { transcriptId: id, language, status: 'ready', turns, text: body.text ?? null })
      queue.cancelIfDeleted()
      const saved = findTranslation(store, id, language)
      if (!saved) throw notFound('Translation')
      return c.json<SavedTranslation>({ success: true, created: !existing, translation: summaryOf(saved, trim) }, 201)
    })

    .get('/transcripts/:id/turn-translations/:language', (c) => {
      const transcript = requireTranscript(c, c.req.param('id'))
      const translation = requireShown(c.var.store, transcript, c.req.param('language'))
      return c.json<TurnTranslationReply>({ translation: replyOf(translation, transcript.trim) })
    })

    .delete('/transcripts/:id/turn-translations/:language', (c) => {
      const { id } = requireOwnTranscript(c, c.req.param('id'))
      if (!deleteTranslation(c.var.store, id, c.req.param('language'))) throw notFound('Translation')
      queue.cancelIfDeleted()
      return c.json({ success: true })
    })
}

function summaryOf(
  translation: StoredTranslation,
  trim: TranscriptTrim | null | undefined,
  withText = false,
): TurnTranslationSummary {
  const { turns: _, text, ...summary } = replyOf(translation, trim)
  return withText ? { ...summary, text } : summary
}

function assertRoom(store: Store, transcript: TranscriptDetail, existing: StoredTranslation | undefined): void {
  if (existing || listTranslations(store, transcript).length < MAX_TRANSLATIONS) return
  const sentence = `A recording can have ${MAX_TRANSLATIONS} translations.`
  throw new Refusal(409, TRANSLATION_LIMIT, sentence, { limit: MAX_TRANSLATIONS })
}

function findShown(store: Store, transcript: TranscriptDetail, language: string): StoredTranslation | undefined {
  return listTranslations(store, transcript).find((translation) => translation.language === language)
}

function requireShown(store: Store, transcript: TranscriptDetail, language: string): StoredTranslation {
  const translation = findShown(store, transcript, language)
  if (!translation) throw notFound('Translation')
  return translation
}

function readLanguage(language: string): string {
  const code = qwen3LabelToBcp47Code(language)
  if (!code) throw invalid('language is not one that can be translated to')
  return code
}
