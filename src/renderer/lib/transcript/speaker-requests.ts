import { fetchWithAuth, readJson, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type { StoredSpeakerSuggestions, SuggestedSpeakers, SuggestionDecision } from '@shared/cloud/speakers'
import { isNonEmptyText } from '@shared/json'

export async function listStoredSpeakerSuggestions(transcriptId: string): Promise<StoredSpeakerSuggestions> {
  const reply = await readJsonWithLimit<Partial<StoredSpeakerSuggestions>>(
    apiPath`/transcripts/${transcriptId}/speakers/suggestions`,
  )
  return {
    suggestions: (reply.suggestions ?? []).filter(({ id }) => isNonEmptyText(id)),
    autoNamed: reply.autoNamed ?? [],
    isRecognising: reply.isRecognising === true,
  }
}

/** A language model reads the transcript, which takes a while. */
export async function suggestSpeakerNames(transcriptId: string): Promise<SuggestedSpeakers> {
  const endpoint = apiPath`/transcripts/${transcriptId}/speakers/suggest`
  const reply = await readJson<Partial<SuggestedSpeakers>>(await fetchWithAuth(endpoint, { method: 'POST' }))
  return { suggestions: reply.suggestions ?? [], asked: Number(reply.asked) || 0 }
}

export async function decideSpeakerSuggestion(
  transcriptId: string,
  suggestionId: string,
  decision: SuggestionDecision,
): Promise<void> {
  const endpoint = apiPath`/transcripts/${transcriptId}/speakers/suggestions/${suggestionId}`
  confirmed(await sendJson('POST', endpoint, { decision }), { success: true })
}
