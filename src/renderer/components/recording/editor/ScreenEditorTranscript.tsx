/*
 * Lists the transcript lines with their start times, marks the one that is playing and scrolls it
 * into view. The active index is derived from the playback time at each render, and a single ref
 * moves with it from item to item. A click only reports the line's start; the mark follows once
 * the parent passes the new time.
 */
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { minuteClock } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import { useEffect, useRef } from 'react'
import { activeLineIndex, type ScreenEditorTranscriptLine } from './layout'
import { editorControlWords } from './words'

interface ScreenEditorTranscriptProps {
  /**
   * Expected in order of start, as the last line that has begun counts as the active one.
   */
  lines: readonly ScreenEditorTranscriptLine[]
  currentTime: Seconds
  onSeek(time: Seconds): void
}

/** What the live preview heard. The line that is playing stays in sight. */
export function ScreenEditorTranscript({ lines, currentTime, onSeek }: ScreenEditorTranscriptProps) {
  const { t } = useT(editorControlWords)
  // Before the first line this is -1, which matches no index, so nothing is marked and the ref
  // stays empty.
  const active = activeLineIndex(lines, currentTime)
  const activeLine = useRef<HTMLLIElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another line became the active one
  useEffect(() => {
    // Runs when the index changes, not at each new time, so the person can scroll away while a
    // line plays. "nearest" does not scroll if the line is already in sight.
    activeLine.current?.scrollIntoView({ block: 'nearest' })
  }, [active])

  return (
    <section aria-label={t('screenTranscript')} className="min-h-0 overflow-y-auto">
      <ol className="flex flex-col gap-0.5">
        {lines.map(({ start, text }, index) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: two lines may begin at one moment, and none moves
            key={index}
            ref={index === active ? activeLine : undefined}
            className="scroll-my-8"
          >
            <button
              type="button"
              aria-current={index === active || undefined}
              onClick={() => onSeek(start)}
              className={cn(
                'flex w-full gap-3 rounded-control px-2.5 py-1.5 text-start transition-colors hover:bg-hover',
                index === active ? 'bg-here text-tx' : 'text-tx2',
              )}
            >
              <time className="w-10 shrink-0 pt-px text-small text-tx3 tabular-nums">{minuteClock(start)}</time>
              <span dir="auto" className="wrap-anywhere min-w-0">
                {text}
              </span>
            </button>
          </li>
        ))}
      </ol>
    </section>
  )
}
