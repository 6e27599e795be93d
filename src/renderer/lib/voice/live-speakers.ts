/** The voices of the running conversation on this computer, and the models that tell them apart. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { downloadModel } from '@renderer/lib/local-mode/model-states'
import { LIVE_SPEAKER_MODEL_CAMPPLUS } from '@shared/live-speakers/params'
import type { LiveSpeakerPersonView, LiveSpeakerStatus } from '@shared/live-speakers/types'
import { SECOND } from '@shared/time/durations'
import { useCallback, useEffect, useState } from 'react'

const READY_CHECK_INTERVAL_MS = 3 * SECOND

const UNKNOWN: LiveSpeakerStatus = {
  enabled: false,
  ready: false,
  vadReady: false,
  embeddingId: null,
  downloadBytes: 0,
}

/** `status` is null until the main process has answered. */
export function useLiveSpeakerStatus() {
  const [status, setStatus] = useState<LiveSpeakerStatus | null>(null)
  const [isDownloading, setDownloading] = useState(false)
  const [isWaiting, setWaiting] = useState(false)
  const [hasFailed, setFailed] = useState(false)

  const refresh = useCallback(async () => {
    const answer = await readStatus()
    setStatus((last) => answer ?? last ?? UNKNOWN)
    if (answer?.ready) setWaiting(false)
  }, [])

  useEffect(() => void refresh(), [refresh])
  useEffect(() => {
    if (!isWaiting) return
    const timer = setInterval(() => void refresh(), READY_CHECK_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [isWaiting, refresh])

  /** Resolves with whether what is small is there. The model for voices may still be on its way. */
  async function download(): Promise<boolean> {
    setDownloading(true)
    setFailed(false)
    try {
      const now = await readStatus()
      if (!now?.embeddingId)
        void downloadModel(LIVE_SPEAKER_MODEL_CAMPPLUS).then(({ outcome }) => outcome === 'complete' || setFailed(true))
      const reply = now?.vadReady ? { ok: true } : await desktop.offline.speakers.download()
      setWaiting(reply.ok)
      if (!reply.ok) setFailed(true)
      await refresh()
      return reply.ok
    } catch (error) {
      logFailure('[LiveSpeakers] download failed:')(error)
      setFailed(true)
      return false
    } finally {
      setDownloading(false)
    }
  }

  return { status, refresh, download, downloading: isDownloading || (isWaiting && !hasFailed), hasFailed }
}

function readStatus(): Promise<LiveSpeakerStatus | null> {
  return desktop.offline.speakers.status().catch(logFailure('[LiveSpeakers] status failed:'))
}

/** Whoever was added to the running conversation by a sample. */
export function useWhosHerePeople() {
  const [people, setPeople] = useState<LiveSpeakerPersonView[]>([])
  const reload = useCallback(async () => {
    const answer = await desktop.offline.speakers.people().catch(logFailure('[LiveSpeakers] people failed:'))
    if (answer) setPeople(answer)
  }, [])
  useEffect(() => void reload(), [reload])
  return { people, setPeople, reload }
}
