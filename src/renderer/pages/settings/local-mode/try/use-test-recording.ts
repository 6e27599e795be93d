/*
 * Runs a microphone recording of limited length and hands the clip to the transcription. An
 * `AbortController` carries each way of stopping, and its reason decides whether the clip is used.
 * What follows after the stop is shown through the shared store, not through this hook.
 */
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { useEffect, useRef, useState } from 'react'
import { recordClip } from './record-clip'
import { showTest, startTest, useOfflineTranscribeStore } from './slots'
import { tryWords } from './words'

export const MAX_RECORDING_SECONDS = 30

const TICK_MS = 500
/** The reason of a stop after which the clip is thrown away. */
const LEFT = 'left'

/** A short recording that is transcribed when it stops. `elapsed` is null while none runs. */
export function useTestRecording(sttModelId: string) {
  const { t } = useT(tryWords)
  const [elapsed, setElapsed] = useState<number | null>(null)
  const running = useRef<AbortController | null>(null)
  // Leaving the page stops the recorder and drops the clip, where the Stop button and the time
  // limit keep it.
  useEffect(() => () => running.current?.abort(LEFT), [])

  async function startRecording() {
    if (running.current) return
    const stop = new AbortController()
    running.current = stop
    let timer: number | undefined
    let startedAt = 0
    const seconds = () => Math.floor((Date.now() - startedAt) / SECOND)
    showTest('record', { kind: 'idle' })
    try {
      // The clock starts in the callback, once the recorder runs, so time spent on the permission
      // prompt does not count.
      const clip = await recordClip(stop.signal, () => {
        startedAt = Date.now()
        setElapsed(0)
        timer = window.setInterval(
          () => (seconds() >= MAX_RECORDING_SECONDS ? stop.abort() : setElapsed(seconds())),
          TICK_MS,
        )
      })
      if (stop.signal.reason !== LEFT) void transcribe(clip, Math.max(1, seconds()), sttModelId)
    } catch (error) {
      if (!stop.signal.aborted)
        showTest('record', { kind: 'err', error: t('localTabMicFailed', { reason: errorMessage(error) }) })
    } finally {
      // Runs after success, failure and abort alike. With no timer set, `clearInterval` does
      // nothing, and clearing `running` is what allows the next recording.
      clearInterval(timer)
      setElapsed(null)
      running.current = null
    }
  }

  return { elapsed, startRecording, stopRecording: () => running.current?.abort() }
}

function transcribe(clip: Blob, recordedSeconds: number, sttModelId: string): Promise<void> {
  useOfflineTranscribeStore.setState({ recordedSeconds })
  return startTest('record', async () => {
    const audioBytes = new Uint8Array(await clip.arrayBuffer())
    return desktop.offline.hub.transcribeOfflineTabRecord({ sttModelId, audioBytes, filenameHint: 'capture.webm' })
  })
}
