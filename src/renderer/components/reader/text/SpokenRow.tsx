import { useT } from '@renderer/lib/i18n'
import { useReaderPage } from '@renderer/lib/reader/page'
import { clockText } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import { type MouseEvent, type ReactNode, useRef } from 'react'
import { textWords } from './words'

interface SpokenRowProps {
  start: Seconds
  /** The one that the Tab key reaches; see `moveBetweenParagraphs`. */
  isFirst: boolean
  /** Who speaks. */
  speaker: ReactNode
  children: ReactNode
}

/** What somebody said in one go, with the time in the margin. */
export function SpokenRow({ start, isFirst, speaker, children }: SpokenRowProps) {
  const { t } = useT(textWords)
  const time = clockText(start)
  return (
    <section data-reader-paragraph className="grid grid-cols-[46px_minmax(0,1fr)] items-baseline gap-x-4.5 py-2.25">
      <button
        type="button"
        data-play-from={start}
        aria-label={t('readerPlayFrom', { time })}
        tabIndex={isFirst ? 0 : -1}
        className="justify-self-end rounded-mark text-small text-tx3 leading-5 tabular-nums hover:text-acctx"
      >
        {time}
      </button>
      {/* The name stands where its words begin. Its own `dir` keeps it from deciding where that is. */}
      <div dir="auto" className="wrap-anywhere min-w-0">
        <div dir="auto" className="w-fit max-w-full">
          {speaker}
        </div>
        <p className="text-pretty text-read">{children}</p>
      </div>
    </section>
  )
}

/** For the element around the rows: a click on a time, a word or a line plays from there. */
export function usePlayFromClick(): (event: MouseEvent) => void {
  const { seek, play, clock } = useReaderPage()
  const before = useRef({ time: 0, isPlaying: false })
  return ({ target, detail }) => {
    const spoken =
      target instanceof Element &&
      target.closest<HTMLElement>('[data-reader-clip-start], [data-reader-clip-line], [data-play-from]')
    if (!spoken) return
    const { readerClipStart, readerClipLine, playFrom } = spoken.dataset
    const isAmongWords = playFrom === undefined
    // The second click of two selects the word, so the first one is taken back.
    if (isAmongWords && detail === 2) {
      if (!before.current.isPlaying) clock.media()?.pause()
      seek(before.current.time)
    }
    if (isAmongWords && (detail > 1 || !getSelection()?.isCollapsed)) return
    before.current = { time: clock.now() ?? 0, isPlaying: clock.playing() }
    seek(Number(readerClipStart ?? readerClipLine ?? playFrom))
    play()
  }
}
