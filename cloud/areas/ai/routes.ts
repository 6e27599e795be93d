/*
 * Summarises a transcript that comes in the request and returns the result in the same reply. The
 * user's stored wishes and the optional blueprint shape the prompt, the model's answer is checked,
 * and only a usable one is polished and sent.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { summaryWishesOf } from '@cloud/areas/preferences/preferences'
import { readBody, text } from '@cloud/http/input'
import type { InlineSummaryReply, InlineSummaryRequest } from '@shared/cloud/ai'
import { localSummaryProblem } from '@shared/summary/check'
import { combinedPromptTemplate } from '@shared/summary/combined-template'
import { polishLocalSummaryOutput } from '@shared/summary/polish'
import { fillSummaryPrompt } from '@shared/summary/prompt'
import * as z from 'zod'
import { type LanguageModel, unusableAnswer } from './language-model'
import { SharedRuns } from './shared-runs'

const section = z.object({ heading: z.string(), description: z.string().optional() })

const inlineSummary = {
  transcriptText: text(4_000_000, 1).regex(/\S/),
  meetingTitle: z.string().optional(),
  blueprint: z.object({ name: z.string(), meetingContext: z.string(), sections: z.array(section) }).nullish(),
}

export function aiRoutes(model: LanguageModel) {
  // Made once for all requests. Inside the handler, a repeated request would never find the run of
  // the first.
  const runs = new SharedRuns()
  return userRouter().post('/meetings/enhance-inline', async (c) => {
    const {
      transcriptText: transcript,
      meetingTitle,
      blueprint,
    }: InlineSummaryRequest = await readBody(c, inlineSummary)
    const { store, user } = c.var
    const { style, ...wishes } = summaryWishesOf(store, user.id)
    const template = combinedPromptTemplate(blueprint ?? null, style)
    const prompt = fillSummaryPrompt(template, { ...wishes, transcript, meetingTitle })
    // The key holds the user and the full prompt, so only the same request of the same user joins
    // a run, and changed wishes start a new one. The work gets the run's signal instead of the
    // request's, so a lost connection does not stop it at once.
    const answer = await runs.join(`${user.id}\n${prompt}`, c.req.raw.signal, (signal) =>
      model.of(user.id).write({ prompt, transcript }, signal),
    )
    // The check of a write-up asks for no headings: the application keeps an answer without them whole.
    const problem = localSummaryProblem(answer, 'write-up')
    if (problem) throw unusableAnswer(problem)
    return c.json<InlineSummaryReply>({ enhancedMarkdown: polishLocalSummaryOutput(answer) })
  })
}
