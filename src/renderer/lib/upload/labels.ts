import { getT } from '@renderer/lib/i18n'
import type { UploadQueueItem } from './store'
import { uploadWords } from './words'

/** The whole queue in one line. */
export function getUploadAggregateLabel(items: UploadQueueItem[]): string {
  const { t } = getT(uploadWords)
  if (items.length === 0) return ''
  if (items.some(({ status }) => status === 'failed')) return t('uploadQueueFailed')
  if (items.every(({ status }) => status === 'completed')) return t('uploadQueueComplete')
  const uploading = items.filter(({ status }) => status === 'uploading').toSorted((a, b) => b.updatedAt - a.updatedAt)
  const label = t('uploadQueuePhase', { phase: uploading[0]?.phase ?? 'none' })
  return uploading.length > 1 ? t('uploadQueueSeveral', { label, count: uploading.length }) : label
}

export function getUploadItemLabel({ status, phase }: Pick<UploadQueueItem, 'status' | 'phase'>): string {
  const { t } = getT(uploadWords)
  if (status === 'failed') return t('uploadQueueFailed')
  if (status === 'completed') return t('uploadQueueComplete')
  return t('uploadQueuePhase', { phase: (status === 'uploading' && phase) || 'none' })
}
