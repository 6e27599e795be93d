/*
 * Turns the state of cloud sync into at most one row for the queue and at most one for a run of
 * many. The queue's row gives way once the rows of single transfers, together with the failures
 * that the run has counted, cover its whole count. The run's row borrows the bytes and the
 * percentage of the recording it is sending. Both build the id of a queue failure with the same
 * function, so dismissing the run can hide that failure too.
 */
import { getT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { cloudSyncPercent } from '@renderer/lib/sync/transfers'
import type { ActivityInput } from '../input'
import { type ActivityItem, action } from '../items'
import { activityWords } from '../words'
import { describeBytes, findTransferOfRun } from './transfers'

export function syncQueueRows({
  sync: { status, online, displayCount: count, updatedAt },
  cloudSyncs,
  bulkCloudSync: run,
  actions,
}: ActivityInput): ActivityItem[] {
  const { t } = getT(activityWords)
  const row = { id: 'sync', kind: 'sync', updatedAt, onClick: () => actions.navigate(PLACES.local.href) } as const
  const listedAs = status === 'failed' ? 'failed' : 'running'
  const listed = cloudSyncs.filter((transfer) => transfer.status === listedAs && !transfer.leg)
  // With 3 failures, 1 in a row of its own and 2 counted by the run, 1 + 2 >= 3 and the queue's
  // row is dropped. Offline the comparison is skipped, so that the lost connection is still told.
  const toldByRun = status === 'failed' ? (run?.failed ?? 0) : 0
  // Each of them has a row of its own, or is counted by that of the run.
  if (online && listed.length + toldByRun >= count) return []
  switch (status) {
    case 'idle':
      return []
    case 'syncing':
      return [{ ...row, status: 'active', title: t('activitySyncing', { count }), indeterminate: true }]
    case 'waiting': {
      const title = online ? t('activitySyncPending', { count }) : t('activityWaitingForConnection')
      const subtitle = t(online ? 'activitySyncSafe' : 'activitySyncWaitingBody', { count })
      return [{ ...row, id: online ? 'sync' : 'sync:offline', status: 'waiting', title, subtitle }]
    }
    case 'failed': {
      const id = failureIdOf(updatedAt)
      const words = { title: t('activitySyncFailed', { count }), subtitle: t('activitySyncSafe', { count }) }
      return [{ ...row, ...words, id, status: 'failed', actions: [action('dismiss', () => actions.dismissItem(id))] }]
    }
  }
}

/** Hiding a failure does not hide the next one. */
function failureIdOf(time: number): string {
  return `sync:failed:${time}`
}

export function bulkSyncRows({ bulkCloudSync: run, cloudSyncs, sync, actions }: ActivityInput): ActivityItem[] {
  if (!run) return []
  const transfer = findTransferOfRun({ bulkCloudSync: run, cloudSyncs })
  const { t, number } = getT(activityWords)
  const control = (what: Parameters<typeof actions.bulkCloudSync>[0]) => () => actions.bulkCloudSync(what)
  const row = {
    id: `bulk-sync:${run.batchId}`,
    kind: 'transfer',
    title: t('activityBulkSync'),
    updatedAt: run.updatedAt,
    stage: joinLine(
      t('activityOf', { done: number(run.done), total: number(run.total) }),
      run.failed > 0 && t('activityBulkFailed', { count: run.failed }),
      run.cancelled > 0 && t('activityBulkCancelled', { count: run.cancelled }),
      run.paused ? t('activityPaused') : run.running?.name,
      transfer && describeBytes(transfer),
    ),
    onClick: () => actions.navigate(PLACES.local.href),
  } as const

  // Failures do not end the row while something is still running or waiting: until then they
  // appear only in the stage line.
  if (run.running || run.waiting > 0) {
    const ended = run.done + run.failed + run.skipped + run.cancelled
    // Each ended recording is worth 100 and the one being sent adds its own percentage. With 4 of
    // 10 ended and the fifth at 50, (400 + 50) / 10 gives 45. Skipped ones count as ended, or the
    // bar would stop short of its end.
    const progress = (100 * ended + (transfer ? cloudSyncPercent(transfer) : 0)) / run.total
    const toggle = run.paused ? 'resume' : 'pause'
    // The last one runs to its end.
    const buttons = run.waiting > 0 ? [action(toggle, control(toggle)), action('cancel', control('cancel'))] : []
    return [{ ...row, status: run.paused ? 'waiting' : 'active', progress, actions: buttons }]
  }
  const clear = action('dismiss', () => {
    actions.bulkCloudSync('clear')
    // Else the same failures would come back in a row of their own.
    if (sync.status === 'failed' && run.failed >= sync.displayCount) actions.dismissItem(failureIdOf(sync.updatedAt))
  })
  // One failure outweighs any number of successes or cancellations, because only this row offers
  // the retry.
  if (run.failed > 0) return [{ ...row, status: 'failed', actions: [action('retry', control('retry-failed')), clear] }]
  return [{ ...row, status: run.cancelled > 0 ? 'stopped' : 'success', actions: [clear] }]
}
