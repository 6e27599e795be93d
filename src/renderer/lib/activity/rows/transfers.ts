import type { CloudSyncTransfer } from '@bridge/namespaces/offline/sync'
import { getT } from '@renderer/lib/i18n'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { cloudSyncPercent, formatTransferBytes } from '@renderer/lib/sync/transfers'
import { localIdOf } from '@shared/recordings/ids'
import type { ActivityInput } from '../input'
import type { ActivityAction } from '../items'
import { type ActivityItem, action } from '../items'
import { cloudCheckReasonKey } from '../texts'
import { activityWords } from '../words'

type Callbacks = ActivityInput['actions']

/** One row for each "Sync to cloud" of a recording, for its screen video and for its check in the cloud. */
export function transferRows({ cloudSyncs, actions }: ActivityInput): ActivityItem[] {
  return cloudSyncs.filter(({ status }) => status !== 'stopped').map((transfer) => transferRow(transfer, actions))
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
      : t('activityTransferFailed', { failure: transfer.failure?.replace('video-', '') })
    return { ...row, status: 'failed', subtitle, actions: [...waysOnward(transfer, actions), dismiss] }
  }
  const running = { ...row, actions: waysToStop(transfer, actions) }
  if (isCheck) return { ...running, status: 'active', stage: t('activityCloudCheck'), indeterminate: true }
  if (transfer.phase === 'waiting') return { ...running, status: 'waiting', stage: describeRun(transfer) }
  return { ...running, status: 'active', stage: describeRun(transfer), progress: cloudSyncPercent(transfer) }
}

function describeRun({ phase, waitingFor, leg, sentBytes, totalBytes }: CloudSyncTransfer): string {
  const { t } = getT(activityWords)
  if (phase !== 'media') return t('activityTransferPhase', { phase: waitingFor ?? phase })
  return joinLine(
    leg === 'video' ? t('activityTransferVideo') : t('activityTransferPhase', { phase }),
    totalBytes > 0 && t('activityOf', { done: formatTransferBytes(sentBytes), total: formatTransferBytes(totalBytes) }),
  )
}

function waysToStop({ leg, stoppable, clientStagingId: id }: CloudSyncTransfer, actions: Callbacks): ActivityAction[] {
  if (leg === 'cloud-check') return [action('cancel', () => actions.cancelCloudCheck(id))]
  if (leg) return [action('cancel', () => actions.videoLegControl(id, leg === 'video' ? 'cancel' : 'cancel-prepare'))]
  return stoppable ? [action('cancel', () => actions.stopCloudSync(id), 'activityStop')] : []
}

function waysOnward(
  { leg, failure, name, clientStagingId: id }: CloudSyncTransfer,
  actions: Callbacks,
): ActivityAction[] {
  if (!leg) return [action('retry', () => actions.retryCloudSync(id, name))]
  if (leg !== 'video') return []
  const retry = action('retry', () => actions.videoLegControl(id, 'retry'))
  const uploadOriginal = action('upload', () => actions.videoLegControl(id, 'upload-original'))
  return failure === 'video-compress' ? [uploadOriginal, retry] : [retry]
}
