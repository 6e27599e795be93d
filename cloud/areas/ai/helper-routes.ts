/** The AI helpers of the meeting window and the reader. They get text and no id, and the service keeps nothing of it. */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { readBody, text } from '@cloud/http/input'
import type { AiProvidersReply, SkippedScanReply } from '@shared/cloud/ai'
import { coverageMapHelper } from '@shared/live-ai/coverage-map'
import { critiqueHelper } from '@shared/live-ai/critique'
import type { AiHelper } from '@shared/live-ai/helper'
import { POLISH_STYLES, polishHelper } from '@shared/live-ai/polish'
import { speakerHintsHelper } from '@shared/live-ai/speaker-hints'
import { suggestNamesHelper } from '@shared/live-ai/suggest-names'
import { suggestionsHelper } from '@shared/live-ai/suggestions'
import { whyExtractionHelper } from '@shared/live-ai/why-extraction'
import { askPrompt } from '@shared/summary/ask-prompt'
import type { Context } from 'hono'
import * as z from 'zod'
import { type LanguageModel, unusableAnswer } from './language-model'

const PROVIDER_ID = 'quorvel'
/**
 * Sent with status 200: a skipped scan is a normal reply and no failure.
 */
const BUSY: SkippedScanReply = { skipped: 'busy', retryAfter: 30 }

const notes = text(1_000_000)
/**
 * The pattern asks for at least one character that is not white space, so a transcript of blanks
 * and line breaks is refused before the model is asked.
 */
const transcriptText = text(4_000_000, 1).regex(/\S/)
const names = z.array(z.string())
/**
 * The fields that several helpers share. `why-extraction` needs no others and is checked against
 * this alone.
 */
const meeting = { transcriptText, meetingTitle: z.string().optional(), attendees: names.optional() }

const bodies = {
  coverageMap: { ...meeting, userNotes: notes, priorTopics: names.optional() },
  suggestions: { ...meeting, userNotes: notes },
  speakerHints: { transcriptText, attendees: names },
  critique: { ...meeting, notes, agenda: z.string().optional() },
  suggestNames: { transcriptText, title: z.string() },
  polish: { notes: notes.regex(/\S/), style: z.enum(POLISH_STYLES), voiceSample: notes.optional() },
}

/**
 * Each helper route checks its body first and then hands it to `answer` with its helper. A bad
 * body is therefore refused without taking a place in the model's queue.
 */
export function helperRoutes(model: LanguageModel) {
  // `NoInfer` lets the helper alone decide the type of the request, so a body that does not fit
  // the helper fails to compile.
  async function answer<Request, Answer>(
    c: Context<UserEnv>,
    helper: AiHelper<Request, Answer>,
    request: NoInfer<Request>,
  ) {
    const { system, transcript, question } = helper.prompt(request)
    // The transcript goes along twice, inside the prompt and by itself, because the model's code
    // needs to know which part of the prompt it may split when the whole is too long.
    const job = { system, transcript, prompt: askPrompt(transcript, question) }
    // The request's own signal is passed on, so a client that hangs up gives up its job, waiting
    // or running.
    const found = helper.read(await model.of(c.var.user.id).write(job, c.req.raw.signal), request)
    if (!found) throw unusableAnswer()
    return c.json(found)
  }

  return userRouter()
    .get('/ai/providers', (c) => c.json(describeProviders(model, c.var.user.id)))
    .post('/meetings/coverage-map', async (c) => {
      // The body has to be read before `isBusy` is asked. From that check until `write` counts the
      // job there is no `await`, so of two scans at once only one can find the model free.
      const request = await readBody(c, bodies.coverageMap)
      // Nobody waits for a scan, so it never gets in line before a question or a summary.
      return model.isBusy ? c.json(BUSY) : answer(c, coverageMapHelper, request)
    })
    .post('/meetings/suggestions', async (c) => answer(c, suggestionsHelper, await readBody(c, bodies.suggestions)))
    .post('/meetings/speaker-hints', async (c) => answer(c, speakerHintsHelper, await readBody(c, bodies.speakerHints)))
    .post('/meetings/critique', async (c) => answer(c, critiqueHelper, await readBody(c, bodies.critique)))
    .post('/meetings/why-extraction', async (c) => answer(c, whyExtractionHelper, await readBody(c, meeting)))
    .post('/meetings/suggest-names', async (c) => answer(c, suggestNamesHelper, await readBody(c, bodies.suggestNames)))
    .post('/meetings/polish', async (c) => answer(c, polishHelper, await readBody(c, bodies.polish)))
}

/**
 * The two defaults differ: the provider's is the first installed model, the outer one is what this
 * user gets. With `large` and `small` installed and `small` chosen, they are `large` and `small`.
 */
function describeProviders(model: LanguageModel, userId: string): AiProvidersReply {
  const availableModels = model.names
  // Has to come before `requireName`, which throws when there is no model.
  if (availableModels.length === 0) return { providers: [] }
  const defaultModel = model.of(userId).requireName()
  return {
    providers: [{ providerId: PROVIDER_ID, availableModels, defaultModel: availableModels[0] }],
    defaultProviderId: PROVIDER_ID,
    defaultModel,
    chatTierModels: { fast: defaultModel, thorough: defaultModel },
  }
}
