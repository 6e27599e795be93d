import * as z from 'zod'

const MAX_QUESTION_CHARS = 2000

const question = z.string().transform((text) => text.slice(0, MAX_QUESTION_CHARS))

export const askRequest = z.object({
  question,
  /** Looked up when the question has no word of its own, such as "Why?". */
  previousQuestion: question.nullish(),
  /** The one that will answer: the passages must fit its context. */
  llmModelId: z.string().nullish(),
})
