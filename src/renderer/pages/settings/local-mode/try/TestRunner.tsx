/*
 * Offers the sample, a picked file and a short recording, and starts the matching test through
 * `startTest`. Results do not come back to the buttons: they land in the shared store, from which
 * the buttons read whether they are busy and `TestResult` reads what to draw. A recording has a
 * stage of its own before that, held in `useTestRecording`, and its clip goes to the store's path
 * only once the microphone has stopped. Playing the sample is separate and touches no test.
 */
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useModelStatesStore } from '@renderer/lib/local-mode/model-states'
import { useFastModeSetting } from '@renderer/lib/local-mode/speed'
import { useDesktopSetting } from '@renderer/lib/settings'
import { errorMessage } from '@shared/errors'
import { readySpeakerPair, SPEAKER_EMBEDDING_SETTING_KEY } from '@shared/speakers/speaker-models'
import { SECOND } from '@shared/time/durations'
import { FileAudio, Mic, Pause, Play } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { showTest, startTest, type TestStatus, useOfflineTranscribeStore } from './slots'
import { TestResult } from './TestResult'
import { tryWords } from './words'

/**
 * Names the three kinds at rest, so picking, queued, running and cancelling are all busy, as any
 * kind added later would be.
 */
const isBusy = ({ kind }: TestStatus) => kind !== 'idle' && kind !== 'ok' && kind !== 'err'

/** The three ways to start a test, and the result of the last one. */
export function TestRunner({ sttModelId }: { sttModelId: string }) {
  const { t } = useT(tryWords)
  const slots = useOfflineTranscribeStore()
  const { fastMode } = useFastModeSetting()
  const speakerModel = useDesktopSetting(SPEAKER_EMBEDDING_SETTING_KEY)
  const { elapsed, startRecording, stopRecording } = useTestRecording(sttModelId)
  // Turns true when the recorder starts, not at the click. While the microphone is being asked
  // for, the guard in `startRecording` is what stops a second start.
  const isRecording = elapsed !== null

  function runSample() {
    void startTest('test', () => desktop.offline.hub.transcribeOfflineTabTest({ sttModelId }))
  }

  function pickFile() {
    // Read at the moment of the click, so the buttons need not draw again whenever a model's state
    // changes.
    const { states } = useModelStatesStore.getState()
    const pair = readySpeakerPair((id) => states[id]?.state === 'ready', speakerModel)
    // Both speaker models go along or neither does: with one of the two ids missing, the request
    // carries no speaker fields.
    const speakers = pair.diarizationModelId && pair.embeddingModelId ? pair : {}
    void startTest('pickFile', () =>
      desktop.offline.hub.transcribeOfflineTabPickFile({ sttModelId, fastMode, ...speakers }),
    )
  }

  return (
    <>
      <div className="flex flex-wrap gap-2">
        <Button
          data-local-try-sample
          variant="main"
          loading={isBusy(slots.test)}
          disabled={isRecording}
          onClick={runSample}
        >
          {t('localTrySample')}
        </Button>
        <SamplePlayButton />
        <span className="flex-1" />
        <div className="flex flex-wrap gap-2">
          <Button data-local-try-file loading={isBusy(slots.pickFile)} disabled={isRecording} onClick={pickFile}>
            <FileAudio />
            {t('localTryFile')}
          </Button>
          {isRecording ? (
            <Button data-local-try-stop variant="stop" className="tabular-nums" onClick={stopRecording}>
              {t('localTryStop', { elapsed, limit: MAX_RECORDING_SECONDS })}
            </Button>
          ) : (
            <Button data-local-try-record loading={isBusy(slots.record)} onClick={startRecording}>
              <Mic />
              {t('localTryRecord')}
            </Button>
          )}
        </div>
      </div>
      <TestResult isRecording={isRecording} />
    </>
  )
}

function SamplePlayButton() {
  const { t } = useT(tryWords)
  // Follows the events of the audio element, not the clicks. The browser also sends `pause` when
  // the clip reaches its end, so the button goes back to Play by itself.
  const [isPlaying, setIsPlaying] = useState(false)
  const element = useRef<HTMLAudioElement>(null)
  // Holds the promise and not the finished address, so two quick clicks share one load.
  const address = useRef<Promise<string | null>>(undefined)
  // Waits for the promise, so an address that is made after the button is gone is released too.
  // Otherwise its bytes would stay in memory as long as the page.
  useEffect(() => () => void address.current?.then((url) => url && URL.revokeObjectURL(url)), [])

  async function toggleSamplePlayback() {
    if (isPlaying) return element.current?.pause()
    address.current ??= loadSample()
    const url = await address.current
    // The element is gone if the person left while the sample was loading.
    if (!url || !element.current) return
    // Set only once, since setting `src` again would load the clip anew and lose the place where
    // it was paused.
    element.current.src ||= url
    await element.current.play().catch(warn)
  }

  return (
    <>
      <IconButton
        variant="soft"
        label={t(isPlaying ? 'localTryPause' : 'localTryPlay')}
        data-local-try-sample-play={isPlaying ? 'playing' : 'paused'}
        onClick={toggleSamplePlayback}
      >
        {isPlaying ? <Pause /> : <Play />}
      </IconButton>
      {/* biome-ignore lint/a11y/useMediaCaption: the test beside it writes out its words */}
      <audio
        ref={element}
        onPlay={() => setIsPlaying(true)}
        onPause={() => setIsPlaying(false)}
        onError={() => setIsPlaying(false)}
      />
    </>
  )
}

/**
 * The caller owns the address and has to revoke it. A failed call and a reply without audio both
 * give null.
 */
async function loadSample(): Promise<string | null> {
  const audio = (await desktop.offline.hub.getSampleAudio().catch(warn))?.audio
  return audio ? URL.createObjectURL(new Blob([new Uint8Array(audio.bytes)], { type: audio.mime })) : null
}

/**
 * Returns undefined so that it can stand in a `catch` and the optional chaining after it ends in
 * null.
 */
function warn(error: unknown): undefined {
  console.warn('[LocalTryCard] sample did not play:', error)
}

const MAX_RECORDING_SECONDS = 30

/**
 * Shorter than a second, so the counter does not skip one when a tick comes late. The limit is
 * checked on the same tick, and the recording ends at the first tick at or after 30 s.
 */
const TICK_MS = 500
/** The reason of a stop after which the clip is thrown away. */
const LEFT = 'left'

/** A short recording that is transcribed when it stops. `elapsed` is null while none runs. */
function useTestRecording(sttModelId: string) {
  const { t } = useT(tryWords)
  const [elapsed, setElapsed] = useState<number | null>(null)
  // A ref and not state, because the guard in `startRecording` must see it at once, before the
  // next render.
  const running = useRef<AbortController | null>(null)
  useEffect(() => () => running.current?.abort(LEFT), [])

  async function startRecording() {
    if (running.current) return
    const stop = new AbortController()
    running.current = stop
    let timer: number | undefined
    let startedAt = 0
    // Counts only after the start callback has set `startedAt`. `performance.now` does not jump
    // when the system clock is changed.
    const seconds = () => Math.floor((performance.now() - startedAt) / SECOND)
    // Brings the recording's slot into view and clears its last result before the microphone is
    // asked for.
    showTest('record', { kind: 'idle' })
    try {
      const clip = await recordClip(stop.signal, () => {
        startedAt = performance.now()
        setElapsed(0)
        timer = window.setInterval(
          () => (seconds() >= MAX_RECORDING_SECONDS ? stop.abort() : setElapsed(seconds())),
          TICK_MS,
        )
      })
      // Not awaited, so the recording counts as over while the transcription goes on. A stop after
      // 0.4 s floors to 0 and is passed on as 1.
      if (stop.signal.reason !== LEFT) void transcribe(clip, Math.max(1, seconds()), sttModelId)
    } catch (error) {
      // An abort during the microphone prompt also lands here, but it was asked for and is no
      // failure to show.
      if (!stop.signal.aborted)
        showTest('record', { kind: 'err', error: t('localTabMicFailed', { reason: errorMessage(error) }) })
    } finally {
      clearInterval(timer)
      setElapsed(null)
      running.current = null
    }
  }

  // Aborts without a reason, which differs from `LEFT`, so the clip is kept.
  return { elapsed, startRecording, stopRecording: () => running.current?.abort() }
}

/**
 * The length is stored first, so that it is there when the result is drawn. The bytes are read
 * inside the callback, where a failure becomes the slot's status.
 */
function transcribe(clip: Blob, recordedSeconds: number, sttModelId: string): Promise<void> {
  useOfflineTranscribeStore.setState({ recordedSeconds })
  return startTest('record', async () => {
    const audioBytes = new Uint8Array(await clip.arrayBuffer())
    return desktop.offline.hub.transcribeOfflineTabRecord({ sttModelId, audioBytes, filenameHint: 'capture.webm' })
  })
}

const CHUNK_MS = 250

/** Records the microphone until `signal` aborts or the device ends. The microphone is closed however it ends. */
async function recordClip(signal: AbortSignal, onStart: () => void): Promise<Blob> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  try {
    // A signal that aborted during the prompt would not fire the listener added below, and the
    // recorder would run on.
    signal.throwIfAborted()
    const recorder = new MediaRecorder(stream, { mimeType: 'audio/webm;codecs=opus' })
    const chunks: Blob[] = []
    recorder.ondataavailable = ({ data }) => chunks.push(data)
    // The recorder hands over its last chunk before it sends `stop`, so `chunks` is complete once
    // this resolves.
    const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve))
    recorder.start(CHUNK_MS)
    signal.addEventListener('abort', () => recorder.stop())
    onStart()
    await stopped
    return new Blob(chunks)
  } finally {
    for (const track of stream.getTracks()) track.stop()
  }
}
