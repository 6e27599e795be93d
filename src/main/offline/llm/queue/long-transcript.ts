/** `enhance` jobs, whose transcript may be too long for the model's context. */

import { LocalContextTooSmallError } from '@node/llm/context-usage'
import { planParts } from '@node/llm/long-input/plan-parts'
import { runLongInputEnhance } from '@node/llm/long-input/run-long-input'
import { stepBudget } from '@node/llm/long-input/step-budget'
import { cutLongUnits } from '@node/llm/long-input/units'
import { createLogger } from '@node/log'
import { withoutThoughts } from '@shared/summary/answer-text'
import type { LlmQueueWorkerParams } from './job'
import type { JobService, ModelCall } from './model-call'
import { type Generate, writeAnswer } from './write-answer'

const log = createLogger('llm-queue-worker')

/**
 * The least room for transcript text, in tokens, with which answerEachPart still starts.
 */
const MIN_PART_TOKENS = 256

interface Reading {
  service: JobService
  job: LlmQueueWorkerParams
  generate: Generate
}

/** One answer about the whole transcript, from notes on its parts where needed. Null: send it in one pass. */
export async function answerFromParts({ service, job, generate }: Reading, call: ModelCall): Promise<string | null> {
  const { prompt = '', transcript = '', system, thoughtTokens = 0, transcriptLineStarts } = call
  const result = await runLongInputEnhance(
    { prompt, transcript, system, thoughtTokens, lineStartSeconds: transcriptLineStarts },
    {
      measure: (texts) => service.measureTokens(texts, job.abortSignal),
      // Every step overrides the call's own fields. Steps before the final one go straight to
      // generate and are not streamed; the final one goes through writeAnswer and keeps the call's
      // streaming.
      run: ({ kind, ...step }) => {
        if (kind !== 'final') return generate({ ...call, ...step, isStreamed: false })
        return writeAnswer(generate, {
          ...call,
          ...step,
          maxTokens: Math.min(step.maxTokens, call.maxTokens ?? step.maxTokens),
        })
      },
      // As a percentage: 3 of 4 steps done gives 75.
      onProgress: ({ done, total }) => job.onPartsProgress((100 * done) / total),
      log: (line) => log.info(`job ${job.jobId}: ${line}`),
    },
  )
  // Only a reading in several parts is reported here, with the figures for the whole. It counts as
  // truncated as soon as one token was dropped.
  if (result && result.parts > 1) {
    const { promptTokens, contextTokens, droppedTokens } = result
    job.onContextUsage({ promptTokens, contextTokens, droppedTokens, truncated: droppedTokens > 0 })
  }
  return result?.text ?? null
}

/** The prompt is answered for each part by itself, and the answers are joined. Null: send it in one pass. */
export async function answerEachPart({ service, job, generate }: Reading, call: ModelCall): Promise<string | null> {
  const { prompt = '', transcript = '', system = '' } = call
  // The parts take the transcript's place inside the prompt, so it must occur there word for word.
  if (!transcript || !prompt.includes(transcript)) return null
  // The replacement is a function because in a plain string replace() would interpret sequences
  // such as $&, which a transcript may contain.
  const promptFor = (text: string) => prompt.replace(transcript, () => text)
  const measure = (texts: string[]) => service.measureTokens(texts, job.abortSignal)

  const lines = transcript.split('\n')
  // One request measures the full prompt, the prompt without its transcript, and each line. The
  // next line takes the counts apart in this same order.
  const { contextTokens, counts } = await measure([system + prompt, system + promptFor(''), ...lines])
  const [promptTokens = 0, shellTokens = 0, ...lineTokens] = counts
  if (!contextTokens) return null
  const { input, thought, answer } = stepBudget(contextTokens, 'final', shellTokens, call.thoughtTokens ?? 0)
  // Exactly 256 tokens still pass. The error carries the size of the undivided prompt.
  if (input < MIN_PART_TOKENS) throw new LocalContextTooSmallError(contextTokens, promptTokens)

  const units = lines.map((text, index) => ({ text, tokens: lineTokens[index] ?? 0 }))
  // A single line can be larger than the room for a part, so long ones are cut before the units
  // are grouped.
  const parts = planParts(await cutLongUnits(units, input, async (texts) => (await measure(texts)).counts), input)
  const answers: string[] = []
  // One after the other, so the answers keep the order of the transcript.
  for (const part of parts) {
    const text = part.map((unit) => unit.text).join('\n')
    // The limit covers thoughts and answer together: 500 for thinking and 1000 for the answer give
    // a maxTokens of 1500.
    const step = { prompt: promptFor(text), transcript: text, thoughtTokens: thought, maxTokens: thought + answer }
    answers.push(withoutThoughts(await writeAnswer(generate, { ...call, ...step })))
    job.onPartsProgress((100 * answers.length) / parts.length)
  }
  // promptTokens belongs to the undivided prompt and may exceed contextTokens, although truncated
  // is false.
  job.onContextUsage({ promptTokens, contextTokens, droppedTokens: 0, truncated: false })
  return answers.join('\n\n')
}
