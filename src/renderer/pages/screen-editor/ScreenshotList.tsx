import { screenshotColumns } from '@renderer/components/recording/editor/layout'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import type { ScreenshotItem } from '@renderer/lib/recording/screen-recording-store'
import { screenshotSrc } from '@renderer/lib/screen/shots/picture'
import { minuteClock } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { Download } from 'lucide-react'
import { screenEditorWords } from './words'

const COLUMN_CLASSES = { 1: 'grid-cols-1', 2: 'grid-cols-2', 3: 'grid-cols-3' }

interface ScreenshotListProps {
  screenshots: readonly ScreenshotItem[]
  /** Of the editor. */
  width: number
  viewedId: string | null
  onView(id: string): void
  onSave(shot: ScreenshotItem): void
}

export function ScreenshotList({ screenshots, width, viewedId, onView, onSave }: ScreenshotListProps) {
  const { t } = useT(screenEditorWords)
  return (
    <ul aria-label={t('screenShots')} className={cn('grid gap-4', COLUMN_CLASSES[screenshotColumns(width)])}>
      {screenshots.map((shot) => {
        const time = minuteClock(shot.timestamp / SECOND)
        const isViewed = shot.id === viewedId
        return (
          <li
            key={shot.id}
            className="group flex min-w-0 @min-[50rem]/editor:flex-col items-center @min-[50rem]/editor:items-stretch gap-x-4 gap-y-1"
          >
            <button
              type="button"
              aria-label={t('screenShotAt', { time })}
              aria-current={isViewed || undefined}
              onClick={() => onView(shot.id)}
              className={cn(
                'aspect-video w-40 @min-[50rem]/editor:w-full shrink-0 overflow-hidden rounded-control bg-fill',
                isViewed && 'outline-2 outline-acctx outline-offset-2',
              )}
            >
              <img
                src={shot.thumbUrl ?? screenshotSrc(shot)}
                alt=""
                loading="lazy"
                className="size-full object-cover"
              />
            </button>
            <div className="flex h-7 min-w-0 flex-1 items-center gap-2">
              <span className="flex-1 text-small text-tx2 tabular-nums">{time}</span>
              <IconButton
                size="sm"
                label={t('screenShotSave')}
                className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
                onClick={() => onSave(shot)}
              >
                <Download />
              </IconButton>
            </div>
          </li>
        )
      })}
    </ul>
  )
}
