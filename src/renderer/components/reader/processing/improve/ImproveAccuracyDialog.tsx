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
import { commonWords, type MessageKey, useT } from '@renderer/lib/i18n'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getImproveAccuracyQuote, improveAccuracy } from '@renderer/lib/transcript/media-requests'
import { errorCode } from '@shared/errors'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { readerProcessingWords } from '../words'

type ProcessingWord = MessageKey<typeof readerProcessingWords>

const REASONS = new Map<string | undefined, ProcessingWord>([
  ['ALREADY_RETRANSCRIBED', 'readerRetranscribeInFlight'],
  ['NOT_COMPLETED', 'improveAccuracyProcessing'],
  ['NO_DURATION', 'improveAccuracyProcessing'],
  ['TRANSCRIPT_ONLY', 'readerRetranscribeNoAudio'],
  ['AUDIO_UNAVAILABLE', 'readerRetranscribeNoAudio'],
])

export function reasonKey(code: string | undefined): ProcessingWord {
  return REASONS.get(code) ?? 'readerRetranscribeUnavailable'
}

interface ImproveAccuracyDialogProps {
  mediaId: string
  transcriptId: string
  onClose(): void
}

/** Says how long it takes, and why it cannot be done when it cannot. */
export function ImproveAccuracyDialog({ mediaId, transcriptId, onClose }: ImproveAccuracyDialogProps) {
  const { t } = useT(readerProcessingWords)
  const common = useT(commonWords)
  const [isRunning, setRunning] = useState(false)
  const [failure, setFailure] = useState<ProcessingWord | null>(null)
  const quote = useQuery({
    queryKey: ['improve-accuracy-quote', mediaId],
    queryFn: () => getImproveAccuracyQuote(mediaId),
    staleTime: 0,
    retry: false,
  })
  const refusal = quote.error ? reasonKey(errorCode(quote.error)) : null

  const [start, isStarting] = useBusyAction(async () => {
    setFailure(null)
    try {
      const started = await improveAccuracy(mediaId)
      setRunning(true)
      await queryClient.invalidateQueries({ queryKey: queryKeys.transcript(started.transcriptId || transcriptId) })
    } catch (error) {
      console.warn('[Reader] improve accuracy failed:', error)
      const code = errorCode(error)
      setFailure(REASONS.has(code) ? reasonKey(code) : 'improveAccuracyStartFailed')
      await quote.refetch()
    }
  })

  const body = isRunning ? t('improveAccuracyRunning') : t('improveAccuracyBody')
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('improveAccuracyTitle')}</DialogTitle>
          <DialogDescription>{body}</DialogDescription>
        </DialogHeader>
        {!isRunning && quote.data && <p>{t('improveAccuracyTakes', { count: quote.data.minutes })}</p>}
        {(failure ?? refusal) && (
          <p role="alert" className="text-bad">
            {t(failure ?? refusal ?? 'readerRetranscribeUnavailable')}
          </p>
        )}
        <DialogFooter>
          <Button variant="ghost" onClick={onClose}>
            {common.t(isRunning ? 'close' : 'cancel')}
          </Button>
          {!isRunning && !refusal && (
            <Button variant="main" loading={isStarting} disabled={quote.isPending} onClick={start}>
              {t('redoStart')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
