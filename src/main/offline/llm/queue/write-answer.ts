/** Gets an answer that passes the job's check and is in its language. Each of the two may cost one more generation. */
import { createLogger } from '@node/log'
import { UNUSABLE_ANSWER } from '@shared/failure-texts'
import { localSummaryProblem } from '@shared/summary/check'
import type { ModelCall } from './model-call'
import { answerLanguageMismatch, outputLanguageRetryReminder } from './output-language'

const log = createLogger('llm-queue-worker')

/** Summaries are written without randomness, so the same prompt would give the same unusable answer. */
const RETRY_TEMPERATURE = 0.4

export type Generate = (call: ModelCall) => Promise<string>

export async function writeAnswer(generate: Generate, call: ModelCall): Promise<string> {
  return retryIfWrongLanguage(generate, call, await writeUsableAnswer(generate, call))
}

async function writeUsableAnswer(generate: Generate, call: ModelCall): Promise<string> {
  const first = await generate(call)
  const firstProblem = problemOf(first, call)
  if (!firstProblem) return first

  log.warn(`${firstProblem}; generating once more`)
  const second = await generate({ ...call, isStreamed: false, temperature: RETRY_TEMPERATURE })
  const problem = problemOf(second, call)
  if (problem) throw new Error(call.check === 'chapters' ? problem : `${UNUSABLE_ANSWER}: ${problem}`)
  return second
}

async function retryIfWrongLanguage(generate: Generate, call: ModelCall, first: string): Promise<string> {
  const { outputLanguage } = call
  const got = outputLanguage && answerLanguageMismatch(first, outputLanguage)
  if (!got) return first

  log.warn(`answer came back in ${got}, not ${outputLanguage}; generating once more`)
  const system = `${call.system}\n\n${outputLanguageRetryReminder(outputLanguage, got)}`
  const second = await generate({ ...call, isStreamed: false, system })
  if (!second.trim() || problemOf(second, call)) return first
  const stillGot = answerLanguageMismatch(second, outputLanguage)
  if (stillGot) log.warn(`retry still in ${stillGot}; keeping it`)
  return second
}

function problemOf(answer: string, { check }: ModelCall): string | null {
  return check ? localSummaryProblem(answer, check) : null
}
