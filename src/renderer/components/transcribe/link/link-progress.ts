import { getT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { importWords } from '../words'
import type { LinkImport } from './link-import'
import { detectPlatform } from './platforms'

/** What happens to a link until it is a job of this computer, or in the cloud. Without a percent its end is not known. */
export function linkProgress({ url = '', cloud, progress }: LinkImport): { label: string; percent?: number } {
  const { t } = getT(importWords)
  const withPercent = (label: string) => ({
    label: joinLine(label, progress !== undefined && `${progress}%`),
    percent: progress,
  })
  switch (cloud?.stage) {
    case 'installing':
      return { label: t('socialPreparingYtdlp') }
    case 'uploading':
      return withPercent(t('socialUploadingToQuorvel'))
    case 'transcribing':
      return { label: t('startingTranscription') }
    default:
      if (progress === 100) return { label: t('socialConverting') }
      return withPercent(t('socialDownloadingFrom', { platform: detectPlatform(url) ?? '' }))
  }
}
