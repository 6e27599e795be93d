/** Reads the words of a window from either of whisper's programs, by the same rules. Never throws. */
import type { Seconds } from '@shared/time/durations'
import * as z from 'zod'
import { listOf, parseEngineJson } from '../engine-json'
import { type AnchoredWord, applyDtwAnchors, readDtwCentiseconds } from './dtw'
import { enforceWordWindowBounds } from './window-bounds'
import type { ParsedWords } from './word-decoder'
import { continuesWordAcrossSegments, isNonSpeechAnnotation } from './word-rules'

interface TokenSegment {
  end: Seconds | undefined
  text: string
  /** With their leading space, which is what starts a word. */
  tokens: AnchoredWord[]
}

const cliToken = z
  .looseObject({ text: z.string(), offsets: z.object({ from: z.number(), to: z.number() }) })
  .transform((token) => toToken(token.text, token.offsets.from / 1000, token.offsets.to / 1000, token))

const cliSegment = z
  .object({ text: z.string(), offsets: z.object({ to: z.number() }).optional(), tokens: listOf(cliToken) })
  .transform(({ text, offsets, tokens }) => ({ text, tokens, end: offsets && offsets.to / 1000 }))

const serverToken = z
  .looseObject({ word: z.string(), start: z.number(), end: z.number() })
  .transform((token) => toToken(token.word, token.start, token.end, token))

const serverSegment = z
  .object({ text: z.string(), end: z.number().optional(), words: listOf(serverToken) })
  .transform(({ text, end, words }) => ({ text, end, tokens: words }))

const cliOutput = z.object({ transcription: listOf(cliSegment) })
const serverOutput = z.object({ segments: listOf(serverSegment) })

/** For the file that `whisper-cli -ojf` writes. Without `windowSec` no word lies outside the window. */
export function parseWhisperJsonWords(json: string, windowSec?: Seconds): ParsedWords {
  return toWords(parseEngineJson(cliOutput, json)?.transcription ?? [], windowSec)
}

/** For the verbose JSON that `whisper-server` answers. */
export function parseWhisperServerWords(json: string, windowSec?: Seconds): ParsedWords {
  return toWords(parseEngineJson(serverOutput, json)?.segments ?? [], windowSec)
}

function toToken(text: string, start: Seconds, end: Seconds, entry: unknown): AnchoredWord {
  return { text, start, end, dtwCentiseconds: readDtwCentiseconds(entry) }
}

function toWords(segments: TokenSegment[], windowSec?: Seconds): ParsedWords {
  const anchored = applyDtwAnchors(groupTokens(segments))
  const bounded = enforceWordWindowBounds(anchored.words, windowSec)
  return {
    words: bounded.words,
    segmentEndTimes: segments.flatMap(({ end }) => end ?? []),
    segmentAnnotationDropped: segments.filter(({ text }) => isNonSpeechAnnotation(text)).length,
    wordsOutOfWindow: bounded.rejected,
    wordsEndClamped: bounded.clamped,
    outOfWindowSamples: bounded.samples,
    dtw: anchored.counts,
  }
}

function groupTokens(segments: TokenSegment[]): AnchoredWord[] {
  const words: AnchoredWord[] = []
  let current: AnchoredWord | null = null
  for (const segment of segments) {
    if (!segment.text.trim() || isNonSpeechAnnotation(segment.text)) {
      current = null
      continue
    }
    const tokens = segment.tokens.filter(({ text }) => !text.startsWith('[_'))
    if (current && !continuesWordAcrossSegments(current.text, tokens[0]?.text ?? '')) current = null
    for (const token of tokens) {
      if (current && !token.text.startsWith(' ')) {
        current.text += token.text
        current.end = token.end
      } else {
        current = { ...token }
        words.push(current)
      }
    }
  }
  return words.map((word) => ({ ...word, text: word.text.trim() })).filter(({ text }) => text)
}
