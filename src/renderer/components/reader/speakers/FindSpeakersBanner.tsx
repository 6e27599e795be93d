import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { statusOf } from '@renderer/lib/errors/friendly'
import { commonWords, type MessageKey, useT } from '@renderer/lib/i18n'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { findSpeakers } from '@renderer/lib/transcript/media-requests'
import { isTranscribing } from '@shared/cloud/sessions'
import { isUnderWay, type TranscriptDetail } from '@shared/cloud/transcripts'
import { speakerDisplayName } from '@shared/speakers/segment-speakers'
import { MINUTE, SECOND } from '@shared/time/durations'
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { isOnlyTextInCloud, useRecordingMedia } from '../player/use-recording-media'
import { Working } from '../Working'
import { speakerColumnWords } from './words'

/** In a shorter recording, one voice is most likely right. */
const SHORTEST_TALK = MINUTE / SECOND

interface FindSpeakersView {
  text: MessageKey<typeof speakerColumnWords>
  isWorking: boolean
  hasFailed: boolean
  start(): Promise<unknown>
  isStarting: boolean
}

function findSpeakersRunState(qualityCheck: TranscriptDetail['qualityCheck']) {
  const run = qualityCheck?.retranscribe
  if (run?.purpose !== 'speakers') return null
  if (isUnderWay(run)) return 'running'
  return run.status === 'completed' || run.status === 'failed' ? run.status : null
}

/** Null where there is nothing to offer or to tell. */
export function useFindSpeakers(recording: OpenRecording, voices: number): FindSpeakersView | null {
  const queries = useQueryClient()
  const { id, savesTo, duration, detail } = recording
  const media = useRecordingMedia(recording)
  const run = findSpeakersRunState(detail.qualityCheck)
  const [error, setError] = useState<MessageKey<typeof speakerColumnWords> | null>(null)
  const [start, isStarting] = useBusyAction(async () => {
    setError(null)
    try {
      await findSpeakers(detail.mediaId)
    } catch (failure) {
      console.warn('[Speakers] not searched for:', failure)
      setError(statusOf(failure) === 409 ? 'findSpeakersUnavailable' : 'findSpeakersStartFailed')
    }
    await queries.invalidateQueries({ queryKey: queryKeys.transcript(id) })
  })

  const lacksSpeakers = detail.segments.some((segment) => !speakerDisplayName(segment))
  const isTalk = duration >= SHORTEST_TALK && detail.segments.length > 0
  const isOffered = isTalk && run !== 'completed' && (voices < 2 || lacksSpeakers)
  // After a live recording the cloud looks for them by itself.
  const isComing = run === null && lacksSpeakers && isTranscribing(detail.mediaStatus)
  const isWorking = run === 'running' || isComing

  // The names that were proposed belong to the voices of before, and the service now listens for those that it knows.
  const wasWorking = useRef(false)
  useEffect(() => {
    if (wasWorking.current && !isWorking) {
      void queries.invalidateQueries({ queryKey: queryKeys.speakerSuggestions(id) })
    }
    wasWorking.current = isWorking
  }, [isWorking, id, queries])

  if (savesTo !== 'cloud' || !detail.mediaId || media.isLoading || isOnlyTextInCloud(media)) return null

  const view = { isWorking, hasFailed: run === 'failed', start, isStarting }
  if (isComing) return { ...view, text: 'readerSpeakersPending' }
  if (run === 'running') return { ...view, text: 'findSpeakersRunning' }
  if (run === 'failed') return { ...view, text: error ?? 'findSpeakersFailed' }
  if (!isOffered) return null
  const found = voices === 0 ? 'readerNoVoices' : lacksSpeakers ? 'readerSomeVoices' : 'readerOneVoice'
  return { ...view, text: error ?? found }
}

/** A recording in the cloud whose voices were not all told apart. */
export function FindSpeakersBanner({ view }: { view: FindSpeakersView }) {
  const { t } = useT(speakerColumnWords)
  const common = useT(commonWords)
  const { text, isWorking, hasFailed, start, isStarting } = view
  if (isWorking) return <Working>{t(text)}</Working>
  return (
    <div role="status" className="flex flex-col items-start gap-2 text-tx2">
      {t(text)}
      <Button size="sm" loading={isStarting} onClick={() => void start()}>
        {hasFailed ? common.t('tryAgain') : t('findSpeakersStart')}
      </Button>
    </div>
  )
}
