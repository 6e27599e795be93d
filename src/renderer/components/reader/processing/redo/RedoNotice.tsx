import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { Working } from '../../Working'
import { readerProcessingWords } from '../words'
import { useRedoStatus } from './use-redo'

/** While this computer finds the speakers or the words of the recording anew. */
export function RedoNotice({ recording }: { recording: OpenRecording }) {
  const { t } = useT(readerProcessingWords)
  const status = useRedoStatus(recording.stagingId)
  if (!status?.running) return null
  const running = status.running === 'speakers' ? 'redoSpeakersRunning' : 'redoTranscriptRunning'
  return <Working>{t(status.state === 'queued' ? 'redoQueued' : running)}</Working>
}
