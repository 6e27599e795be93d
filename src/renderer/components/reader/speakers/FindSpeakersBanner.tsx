import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { statusOf } from '@renderer/lib/errors/friendly'
import { commonWords, type MessageKey, useT } from '@renderer/lib/i18n'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { findSpeakers } from '@renderer/lib/transcript/media-requests'
import { isUnderWay, type TranscriptDetail } from '@shared/cloud/transcripts'
import { MINUTE, SECOND } from '@shared/time/durations'
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { Working } from '../Working'
import { speakerColumnWords } from './words'

/** In a shorter recording, one voice is most likely right. */
const SHORTEST_TALK = MINUTE / SECOND

interface FindSpeakersView {
  run: ReturnType<typeof findSpeakersRunState>
  start(): Promise<unknown>
  isStarting: boolean
  error: MessageKey<typeof speakerColumnWords> | null
}

export function findSpeakersRunState(qualityCheck: TranscriptDetail['qualityCheck']) {
  const run = qualityCheck?.retranscribe
  if (run?.purpose !== 'speakers') return null
  if (isUnderWay(run)) return 'running'
  return run.status === 'completed' || run.status === 'failed' ? run.status : null
}

/** Null where there is nothing to offer or to tell. */
export function useFindSpeakers(recording: OpenRecording, voices: number): FindSpeakersView | null {
  const queries = useQueryClient()
  const { id, savesTo, duration, detail } = recording
  const run = findSpeakersRunState(detail.qualityCheck)
  const [error, setError] = useState<FindSpeakersView['error']>(null)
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

  // The names that were proposed belong to the voices of before.
  const wasRunning = useRef(false)
  useEffect(() => {
    if (wasRunning.current && run !== 'running') {
      void queries.invalidateQueries({ queryKey: queryKeys.speakerSuggestions(id) })
    }
    wasRunning.current = run === 'running'
  }, [run, id, queries])

  const isOffered = voices < 2 && duration >= SHORTEST_TALK && run !== 'completed' && detail.segments.length > 0
  const hasNews = run === 'running' || run === 'failed'
  if (savesTo !== 'cloud' || !detail.mediaId || !(isOffered || hasNews)) return null
  return { run, start, isStarting, error }
}

/** A recording in the cloud whose voices were not told apart. */
export function FindSpeakersBanner({ view, voices }: { view: FindSpeakersView; voices: number }) {
  const { t } = useT(speakerColumnWords)
  const common = useT(commonWords)
  const { run, start, isStarting, error } = view
  if (run === 'running') return <Working>{t('findSpeakersRunning')}</Working>
  const text = error ?? (run === 'failed' ? 'findSpeakersFailed' : voices === 1 ? 'readerOneVoice' : 'readerNoVoices')
  return (
    <div role="status" className="flex flex-col items-start gap-2 text-tx2">
      {t(text)}
      <Button size="sm" loading={isStarting} onClick={() => void start()}>
        {run === 'failed' ? common.t('tryAgain') : t('findSpeakersStart')}
      </Button>
    </div>
  )
}
