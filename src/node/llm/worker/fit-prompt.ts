import type { LlmPromptInput } from '../protocol'

/**
 * Drops whole lines from the start of the transcript until the prompt has at most `maxTokens`; words, when even the
 * last line is too long. Returns null when nothing of the transcript would be left.
 *
 * The binding's own cut is never relied on: it takes instructions and question too, and still reports success.
 */
export function shortenTranscript(
  { prompt, transcriptRange }: Pick<LlmPromptInput, 'prompt' | 'transcriptRange'>,
  maxTokens: number,
  countTokens: (text: string) => number,
): string | null {
  if (!transcriptRange) return null
  const { start, end } = transcriptRange
  const transcript = prompt.slice(start, end)
  const keepFrom = (offset: number) => prompt.slice(0, start) + prompt.slice(start + offset)

  for (const boundary of [/^.*\S/gm, /\S{1,40}/gu]) {
    const offsets = Array.from(transcript.matchAll(boundary), (match) => match.index)
    const offset = findFirst(offsets, (each) => countTokens(keepFrom(each)) <= maxTokens)
    if (offset !== undefined) return keepFrom(offset)
  }
  return null
}

/** A binary search: once `fits` holds for a value, it holds for all later ones. */
function findFirst(values: number[], fits: (value: number) => boolean): number | undefined {
  let [low, high] = [0, values.length]
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (fits(values[middle] ?? 0)) high = middle
    else low = middle + 1
  }
  return values[low]
}
