/*
 * Makes the rows for a link import, for model downloads and for the app's own update. Each
 * function reads one part of the input and leaves the work itself to the callbacks. Where the size
 * or the percentage is unknown, the row is marked indeterminate instead of showing a made-up
 * number. Link and update rows carry 0 as their time, since their input brings none.
 */
import { inOwnLanguage } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { formatModelDisplayName } from '@renderer/lib/local-mode/model-names'
import { LOCAL_MODE_SETTINGS } from '@renderer/lib/navigation/paths'
import { formatTransferBytes } from '@renderer/lib/sync/transfers'
import type { ActivityInput } from '../input'
import { type ActivityItem, action } from '../items'
import { activityWords } from '../words'

export function linkImportRows({ linkImport, actions }: ActivityInput): ActivityItem[] {
  if (!linkImport) return []
  // Only a missing percent makes the bar indeterminate. A percent of 0 is a known start and shows
  // an empty bar.
  const { name, stage, percent, cancel } = linkImport
  return [
    {
      id: 'link',
      kind: 'download',
      status: 'active',
      title: name,
      stage,
      progress: percent,
      indeterminate: percent === undefined,
      updatedAt: 0,
      actions: [action('cancel', cancel)],
      onClick: () => actions.openSourcePanel('social'),
    },
  ]
}

export function modelDownloadRows({ modelDownloads, actions }: ActivityInput): ActivityItem[] {
  const { t } = getT(activityWords)
  return modelDownloads.map((download) => {
    const { modelId, updatedAt } = download
    const row = {
      id: `download:${modelId}`,
      kind: 'download',
      title: formatModelDisplayName(modelId),
      updatedAt,
      onClick: () => actions.navigate(LOCAL_MODE_SETTINGS),
    } as const

    if (download.status === 'failed') {
      // The time in the id limits a dismissal to this one failure. A later failure of the same
      // model has another time, so its row appears again, and the running row keeps the plain id.
      const id = `${row.id}:failed:${updatedAt}`
      const retry = action('retry', () => actions.retryModelDownload(modelId))
      const dismiss = action('dismiss', () => actions.dismissItem(id))
      return { ...row, id, status: 'failed', subtitle: t('activityModelDownloadFailed'), actions: [retry, dismiss] }
    }
    const done = formatTransferBytes(download.downloadedBytes)
    const running = { ...row, actions: [action('cancel', () => actions.cancelModelDownload(modelId))] }
    // Without a positive total there is nothing to measure against, so the stage tells only the
    // bytes received so far.
    if (download.totalBytes <= 0) return { ...running, status: 'active', stage: done, indeterminate: true }
    const stage = t('activityOf', { done, total: formatTransferBytes(download.totalBytes) })
    return { ...running, status: 'active', stage, progress: download.percent }
  })
}

export function updateRows({ update, actions }: ActivityInput): ActivityItem[] {
  const { t } = getT(activityWords)
  const row = {
    id: 'update',
    kind: 'update',
    updatedAt: 0,
    onClick: () => actions.navigate('/settings?section=about'),
  } as const
  switch (update.status) {
    // The title already speaks of downloading, so that the row does not change its words when the
    // first percentage arrives.
    case 'available':
      return [{ ...row, status: 'active', title: t('activityUpdateDownloading'), indeterminate: true }]
    case 'downloading':
      return [{ ...row, status: 'active', title: t('activityUpdateDownloading'), progress: update.downloadPercent }]
    case 'ready': {
      const title = t('activityUpdateReady', { version: update.newVersion })
      const restart = action('restart', actions.installUpdate)
      return [{ ...row, status: 'success', title, subtitle: t('activityUpdateReadyBody'), actions: [restart] }]
    }
    case 'error': {
      // The id of this row is the same for each update, so the dismissal goes to the updater's own
      // callback and not to the list of dismissed ids.
      const buttons = [action('retry', actions.checkForUpdates), action('dismiss', actions.dismissUpdate)]
      const subtitle = update.errorMessage ? inOwnLanguage(update.errorMessage) : undefined
      return [{ ...row, status: 'failed', title: t('activityUpdateFailed'), subtitle, actions: buttons }]
    }
    default:
      return []
  }
}
