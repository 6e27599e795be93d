import { showLine, whenTranscriptDrawn } from '@renderer/lib/reader/follow-along'
import type { TranscriptLayout } from '@renderer/lib/reader/transcript-lines'
import { firstIndex } from '@shared/binary-search'
import { useEffect } from 'react'
import { lineId } from '../use-follow-along'
import { type LineMatch, rangeOf } from './find-in-lines'

const ALL = 'reader-find'
const CURRENT = 'reader-find-current'

/**
 * Marks the matches, without an element for any of them, and keeps the current one in view. Only the parts of the text
 * that the browser draws get marks: with thousands of them, every change of the page would take long to paint.
 */
export function useMatchHighlights(layout: TranscriptLayout, matches: LineMatch[], current: LineMatch | undefined) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed text is drawn anew, and its ranges are gone
  useEffect(() => {
    let frame = 0
    const mark = () => {
      CSS.highlights.set(ALL, new Highlight(...drawnMatches(matches).flatMap((match) => rangeOf(match) ?? [])))
    }
    const markSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(mark)
    }
    const cancel = whenTranscriptDrawn(document, mark)
    document.addEventListener('contentvisibilityautostatechange', markSoon)
    return () => {
      cancel()
      cancelAnimationFrame(frame)
      document.removeEventListener('contentvisibilityautostatechange', markSoon)
    }
  }, [layout, matches])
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

function drawnMatches(matches: LineMatch[]): LineMatch[] {
  const parts = [...document.querySelectorAll<HTMLElement>('[data-reader-part]')]
  const firstMatches = parts.map(({ dataset }) =>
    firstIndex(matches, ({ line }) => line.index >= Number(dataset.readerPart)),
  )
  return parts.flatMap((part, index) =>
    part.firstElementChild?.checkVisibility({ contentVisibilityAuto: true })
      ? matches.slice(firstMatches[index], firstMatches[index + 1])
      : [],
  )
}
