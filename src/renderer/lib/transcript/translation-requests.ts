import { APIError, fetchWithAuth, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import {
  MAX_TRANSLATIONS,
  type StartedTranslation,
  type StartTranslationRequest,
  type TurnTranslationReply,
  type TurnTranslationSummary,
  type TurnTranslations,
} from '@shared/cloud/translations'

export async function listTurnTranslations(transcriptId: string): Promise<TurnTranslations> {
  const endpoint = apiPath`/transcripts/${transcriptId}/turn-translations`
  const { translations, limit, canCreate } = await readJsonWithLimit<Partial<TurnTranslations>>(
    `${endpoint}?include=text`,
  )
  return {
    translations: Array.isArray(translations) ? translations : [],
    limit: typeof limit === 'number' ? limit : MAX_TRANSLATIONS,
    canCreate: canCreate === true,
  }
}

export async function getTurnTranslation(
  transcriptId: string,
  language: string,
): Promise<TurnTranslationReply['translation']> {
  const endpoint = apiPath`/transcripts/${transcriptId}/turn-translations/${language}`
  return (await readJsonWithLimit<TurnTranslationReply>(endpoint)).translation
}

export async function startTurnTranslation(
  transcriptId: string,
  language: string,
  mode: StartTranslationRequest['mode'] = 'new',
): Promise<StartedTranslation> {
  const endpoint = apiPath`/transcripts/${transcriptId}/turn-translations`
  const request: StartTranslationRequest = { language, mode }
  const { started, translation } = await sendJson<Partial<StartedTranslation>>('POST', endpoint, request)
  return { started: started === true, translation: confirmedTranslation(translation, language) }
}

export async function removeTurnTranslation(transcriptId: string, language: string): Promise<void> {
  await fetchWithAuth(apiPath`/transcripts/${transcriptId}/turn-translations/${language}`, { method: 'DELETE' })
}

function confirmedTranslation(
  translation: TurnTranslationSummary | undefined,
  language = translation?.language,
): TurnTranslationSummary {
  if (translation?.id && translation.language === language) return translation
  throw new APIError('The server did not confirm the translation', 200, 'NOT_CONFIRMED')
}
