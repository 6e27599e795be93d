import { showLine, whenTranscriptDrawn } from '@renderer/lib/reader/follow-along'
import type { TranscriptLayout } from '@renderer/lib/reader/transcript-lines'
import { useEffect } from 'react'
import { lineId } from '../use-follow-along'
import { type LineMatch, rangeOf } from './find-in-lines'

const ALL = 'reader-find'
const CURRENT = 'reader-find-current'

/** Marks all matches, without an element for any of them, and keeps the current one in view. */
export function useMatchHighlights(layout: TranscriptLayout, matches: LineMatch[], current: LineMatch | undefined) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed text is drawn anew, and its ranges are gone
  useEffect(
    () =>
      whenTranscriptDrawn(document, () => {
        CSS.highlights.set(ALL, new Highlight(...matches.flatMap((match) => rangeOf(match) ?? [])))
      }),
    [layout, matches],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same
  useEffect(() => {
    if (!current) return
    return whenTranscriptDrawn(document, () => {
      const range = rangeOf(current)
      const highlight = new Highlight(...(range ? [range] : []))
      highlight.priority = 1
      CSS.highlights.set(CURRENT, highlight)
      const line = document.getElementById(lineId(current.line.index))
      if (line) showLine(line)
    })
  }, [layout, current])

  const isMarked = current !== undefined
  useEffect(() => {
    if (!isMarked) CSS.highlights.delete(CURRENT)
  }, [isMarked])
  useEffect(
    () => () => {
      CSS.highlights.delete(ALL)
      CSS.highlights.delete(CURRENT)
    },
    [],
  )
}
