/** Has the model write a whole transcript again, part by part. */

import { AppError, errorMessage } from '@shared/errors'
import type { Qwen3Toggle } from '@shared/post-processing/toggles'
import { withoutCodeFence, withoutThoughts } from '@shared/summary/answer-text'
import { chunkTranscriptByTurns, estimateTidyTokens, splitTurns, type TidyChunk } from './chunks'
import { assembleQwen3Prompt } from './prompt'
import { createRewriteProgress } from './rewrite-progress'

/** Resolves with the model's answer, and rejects when its job fails. */
export type AskTidy = (request: {
  prompt: string
  maxTokens: number
  temperature: number
  onToken(chunk: string): void
}) => Promise<string>

export interface TidyRequest {
  toggles: Qwen3Toggle[]
  targetLanguage?: string | null
  ask: AskTidy
  signal: AbortSignal
  /** The part of the run's percent that this work fills. */
  band: { from: number; to: number }
  onProgress?(percent: number): void
}

export interface TidiedChunk extends TidyChunk {
  answer: string
}

const ATTEMPTS = 2
/** Deterministic at first; the same answer a second time would help nobody. */
const SECOND_TEMPERATURE = 0.4

/** Throws `LLM_FAILED` when a part fails twice, and the signal's reason after a cancel. */
export async function tidyTranscript(text: string, request: TidyRequest): Promise<TidiedChunk[]> {
  const chunks = chunkTranscriptByTurns(text)
  const totalChars = chunks.reduce((sum, chunk) => sum + chunk.text.length, 0)
  const { from, to } = request.band
  const tidied: TidiedChunk[] = []
  let doneChars = 0
  for (const chunk of chunks) {
    const percentAt = (chars: number) => from + ((to - from) * chars) / totalChars
    const band = { from: percentAt(doneChars), to: percentAt(doneChars + chunk.text.length) }
    tidied.push({ ...chunk, answer: await tidyChunk(chunk.text, { ...request, band }) })
    doneChars += chunk.text.length
  }
  return tidied
}

export function joinTidied(chunks: TidiedChunk[]): string {
  return chunks.map(({ joinBefore, answer }) => joinBefore + answer).join('')
}

/** What became of each turn of the text. Turns that the model merged or split share its words by their length. */
export function tidiedTurns(chunks: TidiedChunk[]): string[] {
  const turns: string[] = []
  for (const [index, { text, joinBefore, answer }] of chunks.entries()) {
    const isRestOfTurn = index > 0 && joinBefore !== '\n\n'
    if (isRestOfTurn) turns.push(turns.pop() + joinBefore + answer)
    else turns.push(...matchTurns(text.split('\n\n'), answer))
  }
  return turns
}

/** A backstop against an answer without end, high enough for every real one. */
export function tidyMaxTokens(text: string, isTranslated = false): number {
  return Math.ceil((isTranslated ? 6 : 1.5) * estimateTidyTokens(text)) + 256
}

export function tidyRunawayChars(text: string, isTranslated = false): number {
  return (isTranslated ? 6 : 1.5) * text.length + 400
}

/** A translation may be several times as long as its source, or a fraction of it. */
export function tidyAnswerProblem(
  text: string,
  answer: string,
  isTranslated = false,
): 'empty' | 'runaway' | 'too-short' | null {
  if (!answer.trim()) return 'empty'
  if (answer.length > tidyRunawayChars(text, isTranslated)) return 'runaway'
  return answer.length < (isTranslated ? 0.1 : 0.5) * text.length ? 'too-short' : null
}

/**
 * Spreads a rewritten text over the segments that it was made of, by their number of words. A segment can be left with
 * an empty text; it stays in its place.
 */
export function redistributeTextToSegments<Segment extends { text: string }>(
  segments: Segment[],
  rewritten: string,
): Segment[] {
  const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)
  const words = wordsOf(rewritten)
  const counts = segments.map(({ text }) => wordsOf(text).length)
  const total = counts.reduce((sum, count) => sum + count, 0)
  if (words.length === 0 || total === 0) return segments
  let counted = 0
  return segments.map((segment, index) => {
    const from = Math.round((counted / total) * words.length)
    counted += counts[index] ?? 0
    return { ...segment, text: words.slice(from, Math.round((counted / total) * words.length)).join(' ') }
  })
}

async function tidyChunk(text: string, request: TidyRequest): Promise<string> {
  const { toggles, targetLanguage, ask, signal, band, onProgress } = request
  const prompt = assembleQwen3Prompt(text, Object.fromEntries(toggles.map((toggle) => [toggle, true])), {
    targetLanguage,
  })
  const isTranslated = toggles.includes('translation')
  let problem = ''
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    signal.throwIfAborted()
    const onToken = createRewriteProgress({ ...band, inputChars: text.length, onProgress })
    const temperature = attempt === 0 ? 0 : SECOND_TEMPERATURE
    try {
      const raw = await ask({ prompt, maxTokens: tidyMaxTokens(text, isTranslated), temperature, onToken })
      const answer = withoutCodeFence(withoutThoughts(raw)).trim()
      const wrong = tidyAnswerProblem(text, answer, isTranslated)
      if (!wrong) return answer
      problem = `the model's answer was ${wrong}`
    } catch (error) {
      problem = errorMessage(error)
    }
  }
  signal.throwIfAborted()
  throw new AppError('LLM_FAILED', `The text could not be rewritten: ${problem}`)
}

function matchTurns(turns: string[], answer: string): string[] {
  const answered = splitTurns(answer)
  if (answered.length === turns.length) return answered
  const segments = turns.map((text) => ({ text }))
  return redistributeTextToSegments(segments, answer).map(({ text }) => text)
}
