import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { Working } from '../../Working'
import { useAfterStopData } from '../use-after-stop'
import { readerProcessingWords } from '../words'
import { useRedoStatus } from './use-redo'

/** While the summary, the speakers or the words of the recording are redone, here or in the cloud. */
export function RedoNotice({ recording }: { recording: OpenRecording }) {
  const { t } = useT(readerProcessingWords)
  const status = useRedoStatus(recording.stagingId)
  const { enriching, hasSummary } = useAfterStopData(recording.detail)
  const inCloud = recording.detail.qualityCheck?.retranscribe
  if (inCloud?.status === 'requested' && inCloud.purpose !== 'speakers') {
    return <Working>{t('redoTranscriptRunning')}</Working>
  }
  if (enriching && hasSummary) return <Working>{t('redoSummaryRunning')}</Working>
  if (!status?.running) return null
  const running = status.running === 'speakers' ? 'redoSpeakersRunning' : 'redoTranscriptRunning'
  return <Working>{t(status.state === 'queued' ? 'redoQueued' : running)}</Working>
}
