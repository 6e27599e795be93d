/** Spreads a translation that came as one text over the lines that it was made from. */

export interface SourceSegment {
  text?: string
  words?: readonly unknown[]
  start?: number
  end?: number
  speaker?: string | null
}

interface AlignedTranslatedSegment {
  text: string
  start?: number
  end?: number
  speaker?: string
}

/** Each line gets its share by its number of words. Null when there is nothing to align. */
export function alignFlatTranslationToSourceSegments(
  sourceSegments: readonly SourceSegment[] | null | undefined,
  flatTranslatedText: string | null | undefined,
): AlignedTranslatedSegment[] | null {
  const tokens = flatTranslatedText?.trim().split(/\s+/).filter(Boolean) ?? []
  const counts = sourceSegments?.map(countSourceWords) ?? []
  const total = counts.reduce((sum, count) => sum + count, 0)
  if (!sourceSegments || tokens.length === 0 || total === 0) return null

  let next = 0
  return sourceSegments.map(({ start, end, speaker }, index) => {
    const isLast = index === sourceSegments.length - 1
    const share = isLast ? tokens.length : Math.floor(((counts[index] ?? 0) / total) * tokens.length)
    const text = tokens.slice(next, next + share).join(' ')
    next += share
    return {
      text,
      ...(typeof start === 'number' && { start }),
      ...(typeof end === 'number' && { end }),
      ...(speaker && { speaker }),
    }
  })
}

function countSourceWords({ words, text }: SourceSegment): number {
  if (words?.length) return words.length
  return text?.trim() ? text.trim().split(/\s+/).length : 0
}
