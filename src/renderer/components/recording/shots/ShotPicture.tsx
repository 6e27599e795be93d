/*
 * Shows a screenshot or its thumbnail, and a short text in its place when the picture can't be
 * loaded.
 */
import { useT } from '@renderer/lib/i18n'
import type { ScreenshotItem } from '@renderer/lib/recording/screen-recording-store'
import { screenshotSrc } from '@renderer/lib/screen/shots/picture'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { type ComponentProps, useState } from 'react'
import { shotWords } from './words'

interface ShotPictureProps extends Omit<ComponentProps<'img'>, 'src' | 'alt'> {
  screenshot: ScreenshotItem
  /** Shows the thumbnail, where there is one. */
  isSmall?: boolean
}

export function ShotPicture({ screenshot, isSmall = false, ...props }: ShotPictureProps) {
  const { t } = useT(shotWords)
  // Without a thumbnail the small form falls back to the full picture.
  const src = (isSmall && screenshot.thumbUrl) || screenshotSrc(screenshot)
  // Keeps the address that failed, not a mere flag: when a crop or another screenshot brings a new
  // address, it no longer matches, and the new picture is tried without any reset.
  const [failedSrc, setFailedSrc] = useState<string | null>(null)
  if (failedSrc === src) {
    return (
      <span className="grid size-full place-items-center p-2 text-center text-small text-tx3">{t('shotMissing')}</span>
    )
  }
  return (
    <img
      {...props}
      src={src}
      alt={t('shotAt', { time: clockText(screenshot.timestamp / SECOND) })}
      draggable={false}
      onError={() => setFailedSrc(src)}
    />
  )
}
