/*
 * Shows one announcement as a strip that can be unfolded when its text is long and dismissed with
 * a button. One whose display mode is `once` also dismisses itself after enough seconds of
 * attention, counted by a ticker that reads the strip's element through a ref. Unfolding it stops
 * that count.
 */
import { MarkdownText } from '@renderer/components/markdown/MarkdownText'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { SECOND } from '@shared/time/durations'
import { X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { statusWords } from '../words'
import { type AnnouncementProps, lookOf } from './categories'

/** Above this many characters, or with several lines, the text is folded to its first line. */
const LONG_TEXT = 160

/** How long an announcement that shows once stays in front of the person. */
const SHOWN_ONCE_SECONDS = 12

export default function AnnouncementStrip({ announcement, onDismiss }: AnnouncementProps) {
  const { t } = useT(statusWords)
  const { Icon, fillClasses, iconClasses } = lookOf(announcement)
  const [isExpanded, setIsExpanded] = useState(false)
  // Trimming keeps a line break at the very end from counting as a second line. "Hello\n" is
  // short, while "One\n\nTwo" is long despite its few characters.
  const isLong = announcement.content.length > LONG_TEXT || announcement.content.trim().includes('\n')
  // Unfolding ends the count and folding again starts a new one from zero, so a text is not taken
  // away while it is open.
  const strip = useDismissOnceSeen(announcement.display_mode === 'once' && !isExpanded, onDismiss)

  return (
    <section
      ref={strip}
      aria-label={t('announcementsLabel')}
      className={cn('flex shrink-0 items-start gap-3 py-2.5 ps-gutter pe-4', fillClasses)}
    >
      <Icon className={cn('mt-0.5', iconClasses)} />
      <div role="status" className="wrap-anywhere me-auto max-h-48 min-w-0 overflow-y-auto">
        <p dir="auto" className={cn('font-label', !isExpanded && 'line-clamp-2')}>
          {announcement.title}
        </p>
        <MarkdownText
          text={announcement.content}
          className={cn('text-small text-tx2', isLong && !isExpanded && 'line-clamp-1')}
        />
      </div>
      {isLong && (
        <Button
          variant="ghost"
          size="sm"
          className="my-1"
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {t(isExpanded ? 'announcementLess' : 'announcementMore')}
        </Button>
      )}
      <IconButton
        size="sm"
        className="my-1"
        label={t('statusDismiss')}
        aria-label={t('announcementDismiss', { title: announcement.title })}
        onClick={onDismiss}
      >
        <X />
      </IconButton>
    </section>
  )
}

/** Counts only the seconds in which the window has the focus and the person is not busy with the strip. */
function useDismissOnceSeen(isCounting: boolean, onSeen: () => void) {
  const strip = useRef<HTMLElement>(null)
  // An effect event calls the latest `onSeen` without being a dependency. The banner passes a new
  // function at each render, which would otherwise restart the count.
  const dismiss = useEffectEvent(onSeen)
  useEffect(() => {
    if (!isCounting) return
    let seconds = 0
    const ticker = setInterval(() => {
      // A tick without focus, or with the pointer or keyboard focus in the strip, is skipped and
      // does not reset the count. Eleven seconds, a pause of a minute and one more second make
      // twelve.
      if (document.hasFocus() && !strip.current?.matches(':hover, :focus-within')) seconds += 1
      if (seconds >= SHOWN_ONCE_SECONDS) dismiss()
    }, SECOND)
    return () => clearInterval(ticker)
  }, [isCounting])
  return strip
}
