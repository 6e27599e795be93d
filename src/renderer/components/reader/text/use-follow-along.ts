import { followAt, showLine } from '@renderer/lib/reader/follow-along'
import { useReaderPage } from '@renderer/lib/reader/page'
import type { TranscriptLayout } from '@renderer/lib/reader/transcript-lines'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { useEffect } from 'react'

/** How often the marks move while the player runs. Each time costs two searches and at most four attributes. */
const TICK_MS: Milliseconds = 50

export function lineId(index: number): string {
  return `transcript-line-${index}`
}

/** Marks the spoken line and word on their elements, without drawing the transcript again. */
export function useFollowAlong({ lines, words }: TranscriptLayout): void {
  const { clock } = useReaderPage()

  useEffect(() => {
    const marks = new SpokenMarks()
    const openedAt = clock.now() ?? 0
    let timer: ReturnType<typeof setTimeout> | undefined

    function follow() {
      clearTimeout(timer)
      // The end of a seek brings it here again. Until then the sound must not wait for a far part to be laid out.
      if (clock.media()?.seeking) return
      const time = clock.now()
      if (time !== null && (hasPlayed(clock.media()) || time !== openedAt)) mark(time)
      if (clock.playing()) timer = setTimeout(follow, TICK_MS)
    }

    function mark(time: Seconds) {
      const { line, word } = followAt(lines, words, 1 / SECOND, time)
      const lineElement = document.getElementById(lineId(line))
      const first = lines[line]?.isTimed && word >= 0 ? lines[line].first : null
      if (marks.moveTo(lineElement, first === null ? null : (lineElement?.children[word - first] ?? null))) {
        if (lineElement) showLine(lineElement)
      }
    }

    let frame = 0
    const followSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(follow)
    }
    followSoon()
    const unsubscribe = clock.subscribe(followSoon)
    return () => {
      unsubscribe()
      cancelAnimationFrame(frame)
      clearTimeout(timer)
      marks.moveTo(null, null)
    }
  }, [clock, lines, words])
}

class SpokenMarks {
  #line: Element | null = null
  #word: Element | null = null

  /** True when another line is marked than before. */
  moveTo(line: Element | null, word: Element | null): boolean {
    const isNewLine = line !== this.#line
    if (word !== this.#word) {
      this.#word?.removeAttribute('data-reader-word-active')
      word?.setAttribute('data-reader-word-active', 'true')
      this.#word = word
    }
    if (isNewLine) {
      this.#line?.removeAttribute('data-reader-active')
      line?.setAttribute('data-reader-active', 'true')
      this.#line = line
    }
    return isNewLine
  }
}

function hasPlayed(media: HTMLMediaElement | null): boolean {
  return media !== null && media.played.length > 0
}
