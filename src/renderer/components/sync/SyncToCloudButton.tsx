/*
 * Sends one recording to the cloud after a question. A press measures the recording first, the
 * result decides between the plain confirmation and the choice of what to send, and the answer
 * starts the sync. The question and the size are local state, while the progress comes from the
 * sync queue store, so a transfer that began elsewhere shows here too. While the recording is on
 * its way, the button ignores presses.
 */
import type { CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import type { CloudSyncSize } from '@bridge/namespaces/offline/queue'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { showCloudCopy } from '@renderer/lib/library/detail'
import type { Transcript } from '@renderer/lib/library/entries'
import { useSyncQueueStore } from '@renderer/lib/sync/queue-store'
import { syncToCloud } from '@renderer/lib/sync/requests'
import { cloudSyncPercent } from '@renderer/lib/sync/transfers'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import { CloudUpload } from 'lucide-react'
import { useState } from 'react'
import { SyncToCloudChoiceDialog } from './SyncToCloudChoiceDialog'
import { syncToCloudWords } from './words'

interface SyncToCloudButtonProps {
  clientStagingId: StagingId
  transcriptName: string
  /** As the library lists it. */
  listed?: Pick<Transcript, 'surface' | 'syncScope' | 'syncTransient'>
}

/** Sends one recording of this computer to the cloud now, and shows how far it is. */
export function SyncToCloudButton({ clientStagingId, transcriptName, listed }: SyncToCloudButtonProps) {
  const { t } = useT(syncToCloudWords)
  // One value for both dialogs, so they can't be open together. Null means that neither is.
  const [question, ask] = useState<'confirm' | 'choice' | null>(null)
  const [size, setSize] = useState<CloudSyncSize | null>(null)
  // Transfers that have a `leg` are passed over, even for this recording.
  const transfer = useSyncQueueStore(({ transfers }) =>
    transfers.find((each) => each.clientStagingId === clientStagingId && !each.leg && each.status === 'running'),
  )
  const [open, isMeasuring] = useBusyAction(async () => {
    const measured = await measure(clientStagingId)
    setSize(measured)
    // A failed measurement is null, has no video to offer and so leads to the plain confirmation.
    ask(measured?.hasVideo ? 'choice' : 'confirm')
  })
  const [sync, isSyncing] = useBusyAction((level?: CloudSyncLevel) =>
    syncToCloud(clientStagingId, transcriptName || null, { level, showCopy: showCloudCopy }),
  )
  // Only closing is handled: a dialog opens through the measurement, never by itself.
  const close = (isOpen: boolean) => !isOpen && ask(null)

  // The sync is not awaited. The dialog closes at once, and the button takes over showing the
  // progress.
  function start(level?: CloudSyncLevel) {
    void sync(level)
    ask(null)
  }

  // Only a measured 0 counts as no sound. With an unknown size the comparison is undefined !== 0,
  // which is true, and the usual text is shown.
  const hasSound = size?.audioBytes !== 0
  // Such a recording is confirmed with the level 'audio' if it has sound. In other cases the plain
  // confirmation passes no level. A recording that is not listed does not count as bound.
  const isBoundAsText = listed !== undefined && normalizeSyncLevel(listed.syncScope) === 'text'

  const percent = transfer ? cloudSyncPercent(transfer) : 0
  // Any one of three signs is enough: the request made here, a running transfer in the store, or
  // the mark in the library. Together they keep the button blocked when one of them comes later or
  // ends sooner than the others.
  const isOnItsWay = isSyncing || transfer !== undefined || listed?.syncTransient === 'syncing'
  return (
    <>
      <Button
        variant="ghost"
        data-testid="sync-to-cloud-btn"
        loading={isMeasuring}
        // It stays readable, and the dialog gives the focus back to it.
        aria-disabled={isOnItsWay || undefined}
        onClick={isOnItsWay ? undefined : () => void open()}
        className="tabular-nums aria-disabled:pointer-events-none"
      >
        <CloudUpload />
        {!isOnItsWay && t('txSyncToCloud')}
        {isOnItsWay && (percent > 0 ? t('txSyncingPercent', { percent }) : t('txSyncing'))}
      </Button>
      <ConfirmDialog
        open={question === 'confirm'}
        onOpenChange={close}
        title={t('txSyncConfirmTitle', { name: transcriptName })}
        description={
          hasSound ? t('txSyncConfirmBody', { surface: listed?.surface ?? 'recording' }) : t('txSyncConfirmTextOnly')
        }
        confirmText={t('txSyncToCloud')}
        onConfirm={() => start(hasSound && isBoundAsText ? 'audio' : undefined)}
      />
      <SyncToCloudChoiceDialog
        open={question === 'choice'}
        onOpenChange={close}
        clientStagingIds={[clientStagingId]}
        sizes={size ? [size] : undefined}
        onConfirm={start}
      />
    </>
  )
}

/** Null when it can't be told: the plain question is asked then. */
async function measure(clientStagingId: StagingId): Promise<CloudSyncSize | null> {
  // The check can fail by a reply that is not ok or by a thrown error. Both are logged and give
  // null, as does a reply without sizes, so a failed check does not stand in the way of the sync.
  try {
    const reply = await desktop.offline.queue.cloudSyncSizes([clientStagingId])
    if (reply.ok) return reply.sizes[0] ?? null
    console.warn('[SyncToCloudButton] size check failed; plain confirmation:', reply.error)
  } catch (error) {
    console.warn('[SyncToCloudButton] size check failed; plain confirmation:', errorMessage(error))
  }
  return null
}
