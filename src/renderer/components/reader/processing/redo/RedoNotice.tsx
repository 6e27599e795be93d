import { getT, useT } from '@renderer/lib/i18n'
import { useWaitsForMeeting } from '@renderer/lib/local-mode/use-local-work'
import { notify } from '@renderer/lib/notify'
import { queryClient } from '@renderer/lib/query-client'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { isUnderWay, type RetranscribeRun } from '@shared/cloud/transcripts'
import { allIdsOf } from '@shared/recordings/copies'
import { useEffect, useRef, useState } from 'react'
import { cloudTranslationsKey } from '../../translations/use-reader-translations'
import { Working } from '../../Working'
import { useCloudImprove } from '../cloud-improve/use-cloud-improve'
import { useAfterStopData } from '../use-after-stop'
import { readerProcessingWords } from '../words'
import { useRedoStatus } from './use-redo'

/** While the summary, the speakers or the words of the recording are redone, here or in the cloud. */
export function RedoNotice({ recording }: { recording: OpenRecording }) {
  const { t } = useT(readerProcessingWords)
  const status = useRedoStatus(recording.onlyHere)
  const { enriching, hasSummary } = useAfterStopData(recording.detail)
  const isHeldBack = useWaitsForMeeting(allIdsOf(recording.detail))
  const isAgain = useHadAtStart(enriching, hasSummary)
  const inCloud = recording.detail.qualityCheck?.retranscribe
  // The search for speakers has a notice of its own.
  const cloudRun = inCloud?.purpose === 'speakers' ? null : inCloud
  const { status: improving, seenRun } = useCloudImprove(recording.detail)
  // The end of an improvement is announced by its menu, with the reason.
  useCloudOutcome(recording.id, seenRun ? undefined : cloudRun?.status)
  // On a recording that is still here, the strip shows it.
  const isImproved = !recording.onlyHere && Boolean(improving?.phase)
  if (isUnderWay(cloudRun) || isImproved) return <Working>{t('redoTranscriptRunning')}</Working>
  if (isAgain) return <Working>{t('redoSummaryRunning')}</Working>
  if (!status?.running) return null
  const running = status.running === 'speakers' ? 'redoSpeakersRunning' : 'redoTranscriptRunning'
  return <Working>{t(status.state === 'queued' || isHeldBack ? 'redoQueued' : running)}</Working>
}

/** Whether a run goes on that began with a summary. The first one is there a moment before its run has ended. */
function useHadAtStart(isRunning: boolean, hasSummary: boolean): boolean {
  const [run, setRun] = useState({ isRunning, isAgain: isRunning && hasSummary })
  if (run.isRunning !== isRunning) setRun({ isRunning, isAgain: isRunning && hasSummary })
  return run.isAgain
}

/** Says how a run ended that the person has seen running. */
function useCloudOutcome(id: string, status: RetranscribeRun['status'] | undefined): void {
  const before = useRef(status)
  useEffect(() => {
    const wasRunning = before.current && isUnderWay({ status: before.current })
    before.current = status
    const { t } = getT(readerProcessingWords)
    if (wasRunning && status === 'completed') {
      notify('success', t('redoTranscriptDone'))
      // The translations were made from the earlier text.
      void queryClient.invalidateQueries({ queryKey: cloudTranslationsKey(id) })
    }
    if (wasRunning && status === 'failed') notify('error', t('redoTranscriptFailed'))
  }, [id, status])
}
