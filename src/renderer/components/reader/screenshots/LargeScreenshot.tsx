import { cn } from '@renderer/components/ui/cn'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { clockText } from '@shared/time/clock'
import { ChevronLeft, ChevronRight, Copy } from 'lucide-react'
import { Picture } from './Picture'
import type { ReaderScreenshot } from './screenshots'
import { screenshotWords } from './words'

interface LargeScreenshotProps {
  screenshots: ReaderScreenshot[]
  texts?: ReadonlyMap<string, string>
  index: number
  onShow(index: number): void
  onCopy?: (screenshot: ReaderScreenshot) => Promise<void>
  onClose(): void
}

/** One picture, as large as the window lets it be. The arrow keys lead to the others. */
export function LargeScreenshot({ screenshots, texts, index, onShow, onCopy, onClose }: LargeScreenshotProps) {
  const { t } = useT(screenshotWords)
  const screenshot = screenshots[index]

  // On the window: a button that has just been disabled keeps the focus, but gets no more keys.
  useWindowEvent('keydown', ({ key }) => {
    const isMirrored = getComputedStyle(document.documentElement).direction === 'rtl'
    const step = { ArrowLeft: isMirrored ? 1 : -1, ArrowRight: isMirrored ? -1 : 1 }[key] ?? 0
    if (step && screenshots[index + step]) onShow(index + step)
  })
  if (!screenshot) return null
  const text = texts?.get(screenshot.id)

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent aria-describedby={undefined} className="max-w-300 gap-3 p-5">
        <DialogTitle className="text-ui tabular-nums">
          {t('readerShotAt', { time: clockText(screenshot.timestamp) })}
        </DialogTitle>
        <Picture
          key={screenshot.id}
          screenshot={screenshot}
          className={cn(
            'w-full rounded-control object-contain',
            text ? 'max-h-[calc(100vh-282px)]' : 'max-h-[calc(100vh-190px)]',
          )}
        />
        {text && (
          <p dir="auto" className="max-h-20 select-text overflow-y-auto whitespace-pre-line text-small text-tx2">
            {text}
          </p>
        )}
        <div className="flex items-center justify-center gap-2">
          <IconButton label={t('readerShotPrevious')} disabled={index === 0} onClick={() => onShow(index - 1)}>
            <ChevronLeft className="rtl:-scale-x-100" />
          </IconButton>
          {onCopy && (
            <IconButton label={t('readerShotCopy')} onClick={() => void onCopy(screenshot)}>
              <Copy />
            </IconButton>
          )}
          <IconButton
            label={t('readerShotNext')}
            disabled={index === screenshots.length - 1}
            onClick={() => onShow(index + 1)}
          >
            <ChevronRight className="rtl:-scale-x-100" />
          </IconButton>
        </div>
      </DialogContent>
    </Dialog>
  )
}
