/** Reads the JSON that `whisper-cli -oj` writes. */

import * as z from 'zod'
import type { WhisperSegment } from './transcriber'

const itemSchema = z.object({ offsets: z.object({ from: z.number(), to: z.number() }), text: z.string() })

const outputSchema = z.object({
  result: z
    .object({ language: z.string().min(1) })
    .optional()
    .catch(undefined),
  transcription: z.array(itemSchema.nullable().catch(null)).optional().catch(undefined),
})

export interface WhisperOutput {
  language: string | null
  segments: WhisperSegment[]
}

/** Returns null for a text that is no JSON object, such as a file that was cut short. */
export function parseWhisperJson(jsonRaw: string): WhisperOutput | null {
  try {
    // The program does not escape control characters.
    const { result, transcription = [] } = outputSchema.parse(JSON.parse(jsonRaw.replace(/\p{Cc}/gu, ' ')))
    return { language: result?.language ?? null, segments: transcription.flatMap((item) => toSegment(item) ?? []) }
  } catch {
    return null
  }
}

export function parseWhisperJsonSegments(jsonRaw: string): WhisperSegment[] {
  return parseWhisperJson(jsonRaw)?.segments ?? []
}

export function parseWhisperJsonLanguage(jsonRaw: string): string | null {
  return parseWhisperJson(jsonRaw)?.language ?? null
}

/** Whether the text is whisper's placeholder for a stretch without speech. */
export function isSentinelText(text: string): boolean {
  return /^\[(?:BLANK_AUDIO|NO_SPEECH|[^[\]]*MUSIC[^[\]]*)\]$/i.test(text.trim())
}

function toSegment(item: z.infer<typeof itemSchema> | null): WhisperSegment | null {
  const text = item?.text.trim()
  if (!item || !text || isSentinelText(text)) return null
  const word = { start: item.offsets.from / 1000, end: item.offsets.to / 1000, text }
  return { ...word, words: [word] }
}
