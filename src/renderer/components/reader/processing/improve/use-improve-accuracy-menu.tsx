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
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { getImproveAccuracyQuote, improveAccuracy } from '@renderer/lib/transcript/media-requests'
import { errorCode } from '@shared/errors'
import { useQuery } from '@tanstack/react-query'
import { AudioWaveform } from 'lucide-react'
import { useState } from 'react'
import { isOnlyTextInCloud, useRecordingMedia } from '../../player/use-recording-media'
import { readerProcessingWords } from '../words'
import { canOfferImproveAccuracy } from './can-offer-improve-accuracy'

/** Has the cloud transcribe a live recording again. While it is trimmed, that would bring the cut parts back. */
export function useImproveAccuracyMenu(recording: OpenRecording): MoreMenuPart {
  const { id, savesTo, detail } = recording
  const media = useRecordingMedia(recording)
  const { t } = useT(readerProcessingWords)
  const [isOpen, setOpen] = useState(false)
  const { mediaId, sourceType, mediaStatus = null, qualityCheck } = detail
  const isOffered =
    !detail.trim &&
    canOfferImproveAccuracy({
      owner: savesTo === 'cloud',
      mediaId,
      sourceType,
      mediaStatus,
      noSavedAudio: isOnlyTextInCloud(media),
      qualityCheck,
      allowAfterFinished: false,
    })
  const items = [
    { id: 'improve-accuracy', label: t('improveAccuracy'), icon: AudioWaveform, onSelect: () => setOpen(true) },
  ]
  return {
    items: isOffered ? items : [],
    dialogs: isOpen && <ImproveAccuracyDialog mediaId={mediaId} transcriptId={id} onClose={() => setOpen(false)} />,
  }
}

type ProcessingWord = MessageKey<typeof readerProcessingWords>

const REFUSALS = new Map<string | undefined, ProcessingWord>([
  ['ALREADY_RETRANSCRIBED', 'readerRetranscribeInFlight'],
  ['NOT_COMPLETED', 'improveAccuracyProcessing'],
  ['NO_DURATION', 'improveAccuracyProcessing'],
  ['TRANSCRIPT_ONLY', 'readerRetranscribeNoAudio'],
  ['AUDIO_UNAVAILABLE', 'readerRetranscribeNoAudio'],
])

function reasonKey(code: string | undefined): ProcessingWord {
  return REFUSALS.get(code) ?? 'readerRetranscribeUnavailable'
}

interface ImproveAccuracyDialogProps {
  mediaId: string
  transcriptId: string
  onClose(): void
}

/** Says how long it takes, and why it cannot be done when it cannot. */
function ImproveAccuracyDialog({ mediaId, transcriptId, onClose }: ImproveAccuracyDialogProps) {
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
  const problem = failure ?? refusal

  const [start, isStarting] = useBusyAction(async () => {
    setFailure(null)
    try {
      const started = await improveAccuracy(mediaId)
      setRunning(true)
      await queryClient.invalidateQueries({ queryKey: queryKeys.transcript(started.transcriptId || transcriptId) })
    } catch (error) {
      console.warn('[Reader] improve accuracy failed:', error)
      const code = errorCode(error)
      setFailure(REFUSALS.has(code) ? reasonKey(code) : 'improveAccuracyStartFailed')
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
        {problem && (
          <p role="alert" className="text-bad">
            {t(problem)}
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
