/*
 * Runs a short microphone test and reports what came of it. The hook owns the phase (idle,
 * starting, recording, failed or finished), and the button, the level bars and the status line are
 * derived from that one value. A finished phase carries the result: its blob feeds playback and
 * its flags feed the findings. The name of the output device is read separately and shown in both
 * the checkbox label and the idle text.
 */
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { LevelBars } from '@renderer/components/voice/LevelBars'
import { cleanDeviceLabel } from '@renderer/lib/audio/devices/labels'
import type { MicTestResult, startMicTestCapture } from '@renderer/lib/audio/graph/test-capture'
import { defaultOutputDeviceName } from '@renderer/lib/audio/system/default-output'
import { useT } from '@renderer/lib/i18n'
import { joinSentences } from '@shared/text/sentences'
import { Mic, Play, Square } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { StatusLine } from './StatusLine'
import { MIC_TEST_SECONDS, type MicTestState, useMicRecordTest } from './use-mic-record-test'
import { microphoneWords } from './words'

/**
 * Maps the echo result to a text key. It is looked up only when the computer's sound was captured;
 * otherwise another sentence takes its place.
 */
const ECHO_WORDS = { on: 'micTestEchoOn', off: 'micTestEchoOff', failed: 'micTestEchoFailed' } as const

interface MicRecordTestProps {
  /** The system's default input without one. */
  deviceId?: string
  /**
   * Goes straight to the hook; the tests pass a fake here, so no real device is opened.
   */
  startCapture?: typeof startMicTestCapture
}

/** Records a few seconds exactly as a meeting would, and plays them back. */
export function MicRecordTest({ deviceId, startCapture }: MicRecordTestProps) {
  const { t } = useT(microphoneWords)
  const { state, start, stop } = useMicRecordTest(startCapture)
  // Its value is handed over at the click, so a change while the test is still starting counts
  // only for the next one.
  const [playsSample, setPlaysSample] = useState(true)
  const output = useOutputName()
  const sampleId = useId()
  // True in the recording phase alone: while starting, the button keeps its start handler and
  // shows as loading.
  const isRecording = state.phase === 'recording'

  return (
    <div className="grid min-w-0 grid-cols-1 gap-3">
      <div className="flex flex-wrap items-center gap-2">
        {/* One button for both, so that the focus stays on it. */}
        <Button
          variant={isRecording ? 'stop' : 'soft'}
          loading={state.phase === 'starting'}
          onClick={isRecording ? stop : () => start({ deviceId, playsSample })}
        >
          {!isRecording && <Mic />}
          {t(isRecording ? 'micTestStop' : state.phase === 'finished' ? 'micTestAgain' : 'micTestStart')}
        </Button>
        {state.phase === 'finished' && <PlayButton clip={state.result.blob} />}
        {isRecording ? (
          <span className="ms-2 flex items-center gap-3 text-small text-tx2 tabular-nums">
            <LevelBars level={state.level} label={t('micLevelLabel')} />
            {t('micTestSecondsLeft', { seconds: state.secondsLeft })}
          </span>
        ) : (
          <label htmlFor={sampleId} className="ms-2 flex min-h-9 items-center gap-2 text-small">
            <Checkbox id={sampleId} checked={playsSample} onCheckedChange={(on) => setPlaysSample(on === true)} />
            {output ? t('micTestWithSampleOn', { name: output }) : t('micTestWithSample')}
          </label>
        )}
      </div>
      <div role="status" className="grid gap-1.5">
        <TestStatus state={state} output={output} />
      </div>
    </div>
  )
}

/** What plays the computer's sound, which a meeting records; null while nobody knows. The person may change it. */
function useOutputName(): string | null {
  const [name, setName] = useState<string | null>(null)
  useEffect(() => {
    // One controller does two jobs on unmount: it removes the listener and tells a read still
    // under way to drop its answer.
    const watching = new AbortController()
    const read = async () => {
      const label = await defaultOutputDeviceName()
      // A missing or blank label ends up as null, so that the texts leave the name out. In the
      // tests "Speakers (Realtek(R) Audio)" is shown as "Realtek(R) Audio".
      if (!watching.signal.aborted) setName(cleanDeviceLabel(label ?? '') || null)
    }
    navigator.mediaDevices.addEventListener('devicechange', read, { signal: watching.signal })
    // The event fires only on changes, so the first name needs a read of its own.
    void read()
    return () => watching.abort()
  }, [])
  return name
}

function TestStatus({ state, output }: { state: MicTestState; output: string | null }) {
  const { t } = useT(microphoneWords)
  switch (state.phase) {
    case 'idle':
      // Until an output name is known, null is passed in place of the second sentence.
      return (
        <StatusLine>
          {joinSentences(
            t('micTestIntro', { seconds: MIC_TEST_SECONDS }),
            output && t('micTestOutput', { name: output }),
          )}
        </StatusLine>
      )
    case 'starting':
      return <StatusLine>{t('micTestStarting')}</StatusLine>
    case 'recording':
      return <StatusLine tone="rec">{t('micTestRecording')}</StatusLine>
    case 'failed':
      // Busy is the case where another recording is already running; other reasons share the
      // general failure text.
      return <StatusLine tone="warn">{t(state.reason === 'busy' ? 'micTestBusy' : 'micTestError')}</StatusLine>
    case 'finished':
      return <Findings result={state.result} />
  }
}

/**
 * The first line is ok only if the computer's sound was captured and echo cancellation was on.
 * With systemAudio false, even echo "on" gives a warning, about the missing sound. The fallback to
 * another microphone is independent and adds a second line.
 */
function Findings({ result: { systemAudio, echo, micFellBack } }: { result: MicTestResult }) {
  const { t } = useT(microphoneWords)
  return (
    <>
      <StatusLine tone={systemAudio && echo === 'on' ? 'ok' : 'warn'}>
        {t(systemAudio ? ECHO_WORDS[echo] : 'micTestNoSystemAudio')}
      </StatusLine>
      {micFellBack && <StatusLine tone="warn">{t('micTestFellBack')}</StatusLine>}
    </>
  )
}

function PlayButton({ clip }: { clip: Blob }) {
  const { t } = useT(microphoneWords)
  const [isPlaying, setIsPlaying] = useState(false)

  // Playback follows the flag: setting it creates a player, and clearing it, unmounting or getting
  // a new clip runs the cleanup. Each round starts from the beginning with a fresh player.
  useEffect(() => {
    if (!isPlaying) return
    const url = URL.createObjectURL(clip)
    const player = new Audio(url)
    // The natural end and a refused play both clear the flag, so the button returns to Play and
    // the cleanup runs.
    player.onended = () => setIsPlaying(false)
    player.play().catch(() => setIsPlaying(false))
    return () => {
      player.pause()
      // An object URL keeps the blob in memory until it is revoked.
      URL.revokeObjectURL(url)
    }
  }, [clip, isPlaying])

  return (
    <Button onClick={() => setIsPlaying(!isPlaying)}>
      {isPlaying ? <Square /> : <Play />}
      {t(isPlaying ? 'micTestStopPlaying' : 'micTestPlay')}
    </Button>
  )
}
