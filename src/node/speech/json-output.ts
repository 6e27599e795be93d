/** Reads the JSON that `whisper-cli -oj` writes. */

import * as z from 'zod'
import { listOf, parseEngineJson } from './engine-json'
import type { WhisperSegment, WhisperWord } from './transcriber'

const itemSchema = z.object({ offsets: z.object({ from: z.number(), to: z.number() }), text: z.string() })

const outputSchema = z.object({
  result: z
    .object({ language: z.string().min(1) })
    .optional()
    .catch(undefined),
  transcription: listOf(itemSchema),
})

export interface WhisperOutput {
  language: string | null
  segments: WhisperSegment[]
}

/** Returns null for a text that is no JSON object, such as a file that was cut short. */
export function parseWhisperJson(jsonRaw: string): WhisperOutput | null {
  const output = parseEngineJson(outputSchema, jsonRaw)
  if (!output) return null
  const segments = output.transcription.flatMap(({ offsets, text }) =>
    toSegments({ start: offsets.from / 1000, end: offsets.to / 1000, text }),
  )
  return { language: output.result?.language ?? null, segments }
}

/** Whether the text is whisper's placeholder for a stretch without speech. */
function isSentinelText(text: string): boolean {
  return /^\[(?:BLANK_AUDIO|NO_SPEECH|[^[\]]*MUSIC[^[\]]*)\]$/i.test(text.trim())
}

/** One segment with one word that spans it, or none for a text that is no speech. */
export function toSegments({ start, end, text }: WhisperWord): WhisperSegment[] {
  const word = { start, end, text: text.trim() }
  return !word.text || isSentinelText(word.text) ? [] : [{ ...word, words: [word] }]
}
