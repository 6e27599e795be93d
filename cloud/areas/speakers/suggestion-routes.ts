/** Names that the language model proposes for the voices of a recording. */
import { userRouter } from '@cloud/areas/account/user-router'
import { type LanguageModel, unusableAnswer } from '@cloud/areas/ai/language-model'
import { isPrivate, requireOwnTranscript, requireTranscript } from '@cloud/areas/transcripts/access'
import { listRecognised } from '@cloud/areas/voices/store/recognised'
import { readBody } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { StoredSpeakerSuggestions, SuggestedSpeakers } from '@shared/cloud/speakers'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { buildLocalSuggestRequest, nameSpeakersHelper } from '@shared/live-ai/name-speakers'
import { segmentWithParagraphSpeaker } from '@shared/speakers/segment-speakers'
import { askPrompt } from '@shared/summary/ask-prompt'
import * as z from 'zod'
import { decideNameSuggestion, listNameSuggestions, storeNameSuggestions } from './name-suggestions'

export function speakerSuggestionRoutes(model: LanguageModel, isRecognising: (transcriptId: string) => boolean) {
  return userRouter()
    .get('/transcripts/:id/speakers/suggestions', (c) => {
      const transcript = requireOwnTranscript(c, c.req.param('id'))
      return c.json<StoredSpeakerSuggestions>({
        suggestions: listNameSuggestions(c.var.store, transcript),
        autoNamed: listRecognised(c.var.store, transcript),
        isRecognising: isRecognising(transcript.id),
      })
    })

    .post('/transcripts/:id/speakers/suggest', async (c) => {
      const { store, user } = c.var
      const transcript = requireTranscript(c, c.req.param('id'))
      const { id, isOwner, speakers, attendeeNames } = transcript
      if (!isOwner) throw new Refusal(403, 'FORBIDDEN', 'Only the owner can have the speakers named.')
      if (isPrivate(transcript)) throw new Refusal(403, 'NOT_ALLOWED_PRIVATE', FAILURE_SENTENCES.recordingPrivate)
      const segments = transcript.segments.map(segmentWithParagraphSpeaker)
      const owner = user.display_name || user.full_name
      const request = buildLocalSuggestRequest({ segments, speakers, attendees: attendeeNames, owner })
      if (!request) return c.json<SuggestedSpeakers>({ suggestions: [], asked: 0 })

      const { system, transcript: shown, question } = nameSpeakersHelper.prompt(request)
      const job = { system, transcript: shown, prompt: askPrompt(shown, question) }
      const answer = nameSpeakersHelper.read(await model.of(user.id).write(job, c.req.raw.signal), request)
      if (!answer) throw unusableAnswer()
      // It may have been deleted, or have got names, while the model wrote.
      const now = requireOwnTranscript(c, id)
      storeNameSuggestions(store, id, answer.suggestions)
      return c.json<SuggestedSpeakers>({
        suggestions: listNameSuggestions(store, now),
        asked: request.unnamed.length,
      })
    })

    .post('/transcripts/:id/speakers/suggestions/:suggestionId', async (c) => {
      const { decision } = await readBody(c, { decision: z.enum(['accepted', 'rejected']) })
      const { id } = requireOwnTranscript(c, c.req.param('id'))
      if (!decideNameSuggestion(c.var.store, id, c.req.param('suggestionId'), decision)) throw notFound('Suggestion')
      return c.json({ success: true })
    })
}
