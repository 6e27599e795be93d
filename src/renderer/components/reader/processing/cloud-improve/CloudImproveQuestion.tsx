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

/** Says what will leave this computer and how long it takes, or why it cannot be done. */
export function CloudImproveQuestion({ stagingId, open, onOpenChange }: CloudImproveQuestionProps) {
  const { t } = useT(readerProcessingWords)
  const common = useT(commonWords)
  const { data: quote, error } = useQuery({
    queryKey: ['cloud-improve-quote', stagingId],
    queryFn: () => desktop.offline.cloudImprove.quote(stagingId),
    enabled: open,
    gcTime: 0,
    staleTime: 0,
    retry: false,
  })
  const [start, isStarting] = useBusyAction(async () => {
    if (await startCloudImprove(stagingId)) onOpenChange(false)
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
            <Button variant="main" loading={isStarting} disabled={!quote} onClick={() => void start()}>
              {t('redoStart')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
