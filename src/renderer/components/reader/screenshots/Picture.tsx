import { useT } from '@renderer/lib/i18n'
import { clockText } from '@shared/time/clock'
import { useState } from 'react'
import { getScreenshotSrc, type ReaderScreenshot } from './screenshots'
import { screenshotWords } from './words'

export function Picture({ screenshot, className }: { screenshot: ReaderScreenshot; className: string }) {
  const { t } = useT(screenshotWords)
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed) {
    return (
      <span className="grid size-full min-h-24 place-items-center p-4 text-small text-tx3">
        {t('readerShotMissing')}
      </span>
    )
  }
  return (
    <img
      src={getScreenshotSrc(screenshot)}
      alt={t('readerShotAt', { time: clockText(screenshot.timestamp) })}
      loading="lazy"
      draggable={false}
      className={className}
      onError={() => setFailed(true)}
    />
  )
}
