/*
 * Puts the state of uploads into short translated labels, for one item or for the whole queue. The
 * queue's label is built on the label of a single item.
 */
import { getT } from '@renderer/lib/i18n'
import type { UploadQueueItem } from './queue-item'
import { uploadWords } from './words'

/** The whole queue in one line. Of several running uploads it follows the one that moved last. */
export function getUploadAggregateLabel(items: UploadQueueItem[]): string {
  const { t } = getT(uploadWords)
  if (items.length === 0) return ''
  // One failed item outranks all others, even while some are still being sent.
  if (items.some(({ status }) => status === 'failed')) return t('activityUploadFailed')
  const uploading = items.filter(({ status }) => status === 'uploading')
  // toSorted leaves the caller's list as it is. With nothing uploading, latest is undefined.
  const [latest] = uploading.toSorted((a, b) => b.updatedAt - a.updatedAt)
  if (!latest)
    return t(items.every(({ status }) => status === 'completed') ? 'uploadItemComplete' : 'uploadItemUploading')
  // With two or more running, the label of the latest is wrapped together with their count.
  const label = getUploadItemLabel(latest)
  return uploading.length > 1 ? t('uploadItemSeveral', { label, count: uploading.length }) : label
}

export function getUploadItemLabel(item: Pick<UploadQueueItem, 'status' | 'phase' | 'progress'>): string {
  const { t } = getT(uploadWords)
  if (item.status === 'completed') return t('uploadItemComplete')
  if (item.status === 'failed') return t('activityUploadFailed')
  if (item.status === 'pending') return t('activityQueued')

  // Rounded down, so 99.6 shows as 99. At 0.4, which becomes 0, and at 100 the label goes without
  // a number.
  const percent = Math.floor(item.progress)
  const isUnderWay = percent > 0 && percent < 100
  switch (item.phase) {
    case 'extracting':
      return t('uploadItemExtracting')
    case 'audio':
      return isUnderWay ? t('uploadItemAudioPercent', { percent }) : t('uploadItemAudio')
    case 'video':
      return isUnderWay ? t('uploadItemVideoPercent', { percent }) : t('uploadItemVideo')
    case 'screenshots':
      return t('uploadItemScreenshots')
    case 'transcription':
      return t('uploadItemStartingTranscription')
    // Also reached when an uploading item has no phase.
    default:
      return t('statusBadgeProcessing')
  }
}
