/** Recognises the traces that two overlapping live decodes leave where they were joined. */
import { splitSentences } from '@main/offline/transcribe/auto/chunk-text'
import { normWords } from './lines'

const STOP_IN_MID_SENTENCE = /\.\s+\p{Ll}/u
const BARE_PUNCTUATION = /(?:^|\s)[.,…]+(?:\s|$)/
const COMPARED_EDGE_WORDS = 3

export function segmentLooksSeamed(text: string): boolean {
  if (STOP_IN_MID_SENTENCE.test(text) || BARE_PUNCTUATION.test(text)) return true
  const all = splitSentences(text)
  return all.slice(1).some((sentence, index) => looksLikeRedecode(all[index] ?? '', sentence))
}

export function looksLikeRedecode(first: string, second: string): boolean {
  const [before, after] = [normWords(first), normWords(second)]
  if (before.length === 0 || after.length === 0) return false
  if (isSubsequence(before, after) || isSubsequence(after, before)) return true
  return before.slice(-COMPARED_EDGE_WORDS).join(' ') === after.slice(0, COMPARED_EDGE_WORDS).join(' ')
}

function isSubsequence(words: string[], of: string[]): boolean {
  let found = 0
  for (const word of of) if (word === words[found]) found++
  return found === words.length
}
