/** Reads the segments of `whisper-server`'s answer. Never throws. */
import * as z from 'zod'
import { listOf, parseEngineJson } from '../engine-json'
import { toSegments } from '../json-output'
import type { WhisperSegment, WhisperWord } from '../transcriber'
import { continuesWordAcrossSegments } from '../words/word-rules'

const answerSchema = z.object({
  language: z.string().min(1).nullable().catch(null),
  duration: z.number().positive().catch(0),
  text: z.string().catch(''),
  segments: listOf(z.object({ start: z.number(), end: z.number(), text: z.string() })),
})

/** Joins the segments that the server broke inside a word, at 60 characters. */
export function parseWhisperVerboseJson(json: string): WhisperSegment[] {
  const joined: WhisperWord[] = []
  for (const piece of readPieces(json)) {
    const previous = joined.at(-1)
    if (previous && continuesWordAcrossSegments(previous.text, piece.text)) {
      previous.text += piece.text
      previous.end = piece.end
    } else joined.push(piece)
  }
  return joined.flatMap(toSegments)
}

/** A name such as "german", where `whisper-cli` gives a code. */
export function parseWhisperVerboseJsonLanguage(json: string): string | null {
  return parseEngineJson(answerSchema, json)?.language ?? null
}

function readPieces(json: string): WhisperWord[] {
  const answer = parseEngineJson(answerSchema, json)
  if (!answer) return []
  return answer.segments.length > 0 ? answer.segments : [{ start: 0, end: answer.duration, text: answer.text }]
}
