import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { errorCode } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { useQuery } from '@tanstack/react-query'
import { readerProcessingWords } from '../words'
import { describeCloudImproveFailure, startCloudImprove } from './actions'

interface CloudImproveQuestionProps {
  stagingId: StagingId
  open: boolean
  onOpenChange(open: boolean): void
}

export function CloudImproveQuestion({ stagingId, open, onOpenChange }: CloudImproveQuestionProps) {
  const [start, isStarting] = useBusyAction(async () => {
    if (await startCloudImprove(stagingId)) onOpenChange(false)
  })
  return (
    <CloudImproveDialog
      clientStagingId={stagingId}
      open={open}
      onOpenChange={onOpenChange}
      onStart={() => void start()}
      starting={isStarting}
    />
  )
}

interface CloudImproveDialogProps {
  clientStagingId: StagingId
  open: boolean
  onOpenChange(open: boolean): void
  onStart(): void
  starting: boolean
}

/** Says what will leave this computer and how long it takes, or why it cannot be done. */
function CloudImproveDialog({ clientStagingId, open, onOpenChange, ...props }: CloudImproveDialogProps) {
  const { t } = useT(readerProcessingWords)
  const common = useT(commonWords)
  const { data: quote, error } = useQuery({
    queryKey: ['cloud-improve-quote', clientStagingId],
    queryFn: () => desktop.offline.cloudImprove.quote(clientStagingId),
    enabled: open,
    gcTime: 0,
    staleTime: 0,
    retry: false,
  })
  const refused = error ? { code: errorCode(error) } : quote && !quote.ok ? quote : null

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('cloudImproveTitle')}</DialogTitle>
          <DialogDescription>{t('cloudImproveBody')}</DialogDescription>
        </DialogHeader>
        {quote?.ok && (
          <p>
            {quote.needsUpload && `${t(quote.inCloud ? 'cloudImproveSendsSound' : 'cloudImproveSendsAll')} `}
            {t('improveAccuracyTakes', { count: quote.minutes })}
          </p>
        )}
        {refused && (
          <p role="alert" className="text-bad">
            {describeCloudImproveFailure(refused)}
          </p>
        )}
        <DialogFooter>
          <Button variant="ghost" onClick={() => onOpenChange(false)}>
            {common.t('cancel')}
          </Button>
          {!refused && (
            <Button variant="main" loading={props.starting} disabled={!quote} onClick={props.onStart}>
              {t('redoStart')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
