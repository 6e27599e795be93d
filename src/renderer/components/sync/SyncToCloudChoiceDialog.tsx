import type { CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import type { CloudSyncSize } from '@bridge/namespaces/offline/queue'
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { formatTransferBytes } from '@renderer/lib/sync/transfers'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { choiceTotals } from './choice-totals'
import { CLOUD_SYNC_LEVELS, readLastChoice, writeLastChoice } from './last-choice'
import { syncToCloudWords } from './words'

/** The main process measures no more. */
const MEASURED_AT_ONCE = 500
const LARGE_UPLOAD_BYTES = 5 * 1024 ** 3

const LEVEL_WORDS = {
  text: ['txSyncChoiceText', 'txSyncChoiceTextHint'],
  audio: ['txSyncChoiceAudio', 'txSyncChoiceAudioHint'],
  everything: ['txSyncChoiceEverything', 'txSyncChoiceEverythingHint'],
} as const

interface ChoiceProps {
  clientStagingIds: readonly StagingId[]
  /** Measured when not given. */
  sizes?: readonly CloudSyncSize[]
  /** The dialog stays open and busy until its promise settles. It reports its own failures. */
  onConfirm(level: CloudSyncLevel): unknown
}

interface SyncToCloudChoiceDialogProps extends ChoiceProps {
  open: boolean
  onOpenChange(open: boolean): void
}

/** Asks how much of one or more recordings of this computer goes to the cloud, with what each choice would send. */
export function SyncToCloudChoiceDialog({ open, onOpenChange, ...choice }: SyncToCloudChoiceDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent data-testid="sync-choice-dialog">
        <Choice {...choice} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

function Choice({ clientStagingIds, sizes, onConfirm, onClose }: ChoiceProps & { onClose(): void }) {
  const { t } = useT(syncToCloudWords)
  const common = useT(commonWords)
  const [chosen, choose] = useState(readLastChoice)
  const measured = useQuery({
    queryKey: ['cloud-sync-sizes', clientStagingIds],
    queryFn: () => measure([...clientStagingIds]),
    enabled: !sizes,
    gcTime: 0,
    retry: false,
  })
  const known = sizes ?? measured.data
  const totals = known && choiceTotals(known)
  const [confirm, isBusy] = useBusyAction(async () => {
    writeLastChoice(chosen)
    try {
      await onConfirm(chosen)
    } finally {
      onClose()
    }
  })

  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('txSyncChoiceTitle')}</DialogTitle>
        <DialogDescription>{t('txSyncChoiceBody', { count: clientStagingIds.length })}</DialogDescription>
      </DialogHeader>
      <RadioGroup
        value={chosen}
        onValueChange={choose}
        disabled={isBusy}
        aria-label={t('txSyncChoiceTitle')}
        className="flex flex-col gap-2.5"
      >
        {CLOUD_SYNC_LEVELS.map((level) => {
          const [label, hint] = LEVEL_WORDS[level]
          const { bytes, isExact } = totals?.[level] ?? { bytes: 0, isExact: true }
          const size = formatTransferBytes(bytes)
          return (
            <RadioCard key={level} value={level} data-sync-choice={level}>
              <span className="flex items-baseline justify-between gap-3">
                <span className="font-label">{t(label)}</span>
                {totals && (
                  <span className="shrink-0 text-small text-tx2 tabular-nums">
                    {isExact ? size : t('txSyncChoiceAbout', { size })}
                  </span>
                )}
                {measured.isLoading && <Skeleton className="w-12" />}
              </span>
              <span className="text-small text-tx2">{t(hint)}</span>
              {bytes > LARGE_UPLOAD_BYTES && (
                <span data-sync-choice-large className="mt-1 text-small text-warn">
                  {t('txSyncChoiceLarge')}
                </span>
              )}
            </RadioCard>
          )
        })}
      </RadioGroup>
      {measured.isError && <p role="status">{t('txSyncChoiceNoSizes')}</p>}
      <DialogFooter>
        <Button variant="ghost" onClick={onClose}>
          {common.t('cancel')}
        </Button>
        <Button variant="main" loading={isBusy} onClick={confirm} data-testid="sync-choice-confirm">
          {t('txSyncToCloud')}
        </Button>
      </DialogFooter>
    </>
  )
}

async function measure(ids: StagingId[]): Promise<CloudSyncSize[]> {
  try {
    const sizes: CloudSyncSize[] = []
    for (let from = 0; from < ids.length; from += MEASURED_AT_ONCE) {
      const reply = await desktop.offline.queue.cloudSyncSizes(ids.slice(from, from + MEASURED_AT_ONCE))
      if (!reply.ok) throw new Error(reply.error)
      sizes.push(...reply.sizes)
    }
    return sizes
  } catch (error) {
    console.warn('[SyncToCloudChoiceDialog] sizes failed:', errorMessage(error))
    throw error
  }
}
