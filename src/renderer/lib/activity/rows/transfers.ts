/*
 * Shows single cloud transfers, where a recording can have one for itself and further ones, called
 * legs, for its video or its check. Stopped transfers are left out, and so is the one that the row
 * of a bulk run already describes. Each remaining transfer is told by status first, then by leg
 * and phase. The same fields decide the buttons: ways to stop while it runs, ways onward once it
 * has failed.
 */
import type { CloudSyncTransfer } from '@bridge/namespaces/offline/sync'
import { getT } from '@renderer/lib/i18n'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { cloudSyncPercent, formatTransferBytes } from '@renderer/lib/sync/transfers'
import { localIdOf } from '@shared/recordings/ids'
import type { ActivityInput } from '../input'
import { type ActivityAction, type ActivityItem, action } from '../items'
import { cloudCheckReasonKey } from '../texts'
import { activityWords } from '../words'

type Callbacks = ActivityInput['actions']

/** One row for each "Sync to cloud" of a recording, for its screen video and for its check in the cloud. */
export function transferRows(input: ActivityInput): ActivityItem[] {
  const shownByRun = findTransferOfRun(input)
  // The comparison is by object identity, which works because the run's transfer was found in this
  // same array. The legs of that recording keep their rows.
  const shown = input.cloudSyncs.filter((transfer) => transfer.status !== 'stopped' && transfer !== shownByRun)
  return shown.map((transfer) => transferRow(transfer, input.actions))
}

/** What a run of many sends at this moment. Once the run is paused, that recording is on its own. */
export function findTransferOfRun({
  cloudSyncs,
  bulkCloudSync: run,
}: Pick<ActivityInput, 'cloudSyncs' | 'bulkCloudSync'>): CloudSyncTransfer | undefined {
  const id = run?.paused ? undefined : run?.running?.clientStagingId
  // Legs share the clientStagingId of their recording, so without the leg test a video or a check
  // could be taken for what the run is sending.
  return cloudSyncs.find(({ clientStagingId, status, leg }) => clientStagingId === id && status === 'running' && !leg)
}

function transferRow(transfer: CloudSyncTransfer, actions: Callbacks): ActivityItem {
  const { t } = getT(activityWords)
  const id = `transfer:${transfer.id}`
  const isCheck = transfer.leg === 'cloud-check'
  const row = {
    id,
    kind: 'transfer',
    title: transfer.name || t('libraryUntitled'),
    updatedAt: transfer.updatedAt,
    // The server's id is preferred once there is one; until then the link uses the local id.
    onClick: () => actions.navigate(recordingHref(transfer.serverTranscriptId ?? localIdOf(transfer.clientStagingId))),
  } as const
  const dismiss = action('dismiss', () => actions.dismissItem(id))

  if (transfer.status === 'done') {
    const stage = t(isCheck ? 'activityCloudCheckDone' : 'activityTransferDone')
    return { ...row, status: 'success', stage, actions: [dismiss] }
  }
  if (transfer.status === 'failed') {
    const subtitle = isCheck
      ? t(cloudCheckReasonKey(transfer.check?.code))
      : t('activityTransferFailed', { failure: nameFailure(transfer) })
    return { ...row, status: 'failed', subtitle, actions: [...waysOnward(transfer, actions), dismiss] }
  }
  const running = { ...row, actions: waysToStop(transfer, actions) }
  // A check that has not begun must be caught before the next line, which would show it as active.
  if (isCheck && !hasBegun(transfer)) return { ...running, status: 'waiting', stage: t('activityCloudCheckNext') }
  if (isCheck) return { ...running, status: 'active', stage: t('activityCloudCheck'), indeterminate: true }
  if (transfer.phase === 'waiting') return { ...running, status: 'waiting', stage: describeRun(transfer) }
  return { ...running, status: 'active', stage: describeRun(transfer), progress: cloudSyncPercent(transfer) }
}

function nameFailure({ leg, failure }: CloudSyncTransfer): string | undefined {
  const isJustNotSent = failure === 'media' || failure === 'other'
  // On the video leg a general failure is named 'video', so that the text does not blame the
  // recording itself. Otherwise the prefix is cut: 'video-compress' becomes 'compress'.
  return leg === 'video' && isJustNotSent ? 'video' : failure?.replace('video-', '')
}

/**
 * Outside the media phase, or with a total of 0, the result is false, which callers hand to
 * joinLine as a part to leave out.
 */
export function describeBytes({ phase, sentBytes, totalBytes }: CloudSyncTransfer): string | false {
  const { t } = getT(activityWords)
  if (phase !== 'media' || totalBytes === 0) return false
  return t('activityOf', { done: formatTransferBytes(sentBytes), total: formatTransferBytes(totalBytes) })
}

function describeRun(transfer: CloudSyncTransfer): string {
  const { phase, waitingFor, leg } = transfer
  const { t } = getT(activityWords)
  if (phase !== 'media') return t('activityTransferPhase', { phase: waitingFor ?? phase })
  return joinLine(
    leg === 'video' ? t('activityTransferVideo') : t('activityTransferPhase', { phase }),
    describeBytes(transfer),
  )
}

/** A check that has begun runs to its end. */
function hasBegun({ check }: CloudSyncTransfer): boolean {
  // A check without a phase counts as begun, and so cannot be cancelled.
  return check?.phase !== 'planned' && check?.phase !== 'queued'
}

function waysToStop(transfer: CloudSyncTransfer, actions: Callbacks): ActivityAction[] {
  const { leg, phase, stoppable, clientStagingId: id } = transfer
  // A video that has begun to arrive runs to its end.
  if (leg === 'video' && (phase === 'media' || phase === 'finishing')) return []
  if (leg === 'cloud-check') return hasBegun(transfer) ? [] : [action('cancel', () => actions.cancelCloudCheck(id))]
  // Video and check legs in the states tested above have already returned. What remains is a video
  // that has not begun to arrive, or another leg, which is stopped with 'cancel-prepare'.
  if (leg) return [action('cancel', () => actions.videoLegControl(id, leg === 'video' ? 'cancel' : 'cancel-prepare'))]
  return stoppable ? [action('cancel', () => actions.stopCloudSync(id), 'activityStop')] : []
}

function waysOnward(
  { leg, failure, name, clientStagingId: id }: CloudSyncTransfer,
  actions: Callbacks,
): ActivityAction[] {
  if (!leg) return [action('retry', () => actions.retryCloudSync(id, name))]
  // A failed leg other than the video has no way onward here, so its row can only be dismissed.
  if (leg !== 'video') return []
  const retry = action('retry', () => actions.videoLegControl(id, 'retry'))
  const uploadOriginal = action('upload', () => actions.videoLegControl(id, 'upload-original'))
  // When compressing failed, sending the original comes first, since it does not depend on the
  // step that went wrong.
  return failure === 'video-compress' ? [uploadOriginal, retry] : [retry]
}
