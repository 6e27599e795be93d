import { type MicTestCapture, type MicTestResult, startMicTestCapture } from '@renderer/lib/audio/graph/test-capture'
import { captureBlockingSignOut } from '@renderer/lib/recording/blocking-activity'
import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import { useEffect, useRef, useState } from 'react'
import sampleUrl from '../../../../../resources/samples/sample-en.wav?url'
import { LEVEL_INTERVAL_MS } from './use-mic-test-level'

export const MIC_TEST_SECONDS = 8
export const MIC_TEST_STARTED_EVENT = 'mic-test-started'

declare global {
  interface WindowEventMap {
    [MIC_TEST_STARTED_EVENT]: Event
  }
}

export type MicTestState =
  | { phase: 'idle' | 'starting' }
  | { phase: 'recording'; secondsLeft: number; level: number }
  | { phase: 'failed'; reason: 'busy' | 'error' }
  | { phase: 'finished'; result: MicTestResult }

interface TestRun {
  deviceId?: string
  playsSample: boolean
  /** Ends the test with a result. */
  stopped: AbortSignal
  /** Ends it without one. */
  cancelled: AbortSignal
  onState(state: MicTestState): void
}

/** A test that runs at unmount is cancelled. */
export function useMicRecordTest(startCapture = startMicTestCapture) {
  const [state, setState] = useState<MicTestState>({ phase: 'idle' })
  const running = useRef<{ stop: AbortController; cancel: AbortController }>(null)
  useEffect(() => () => running.current?.cancel.abort(), [])

  async function start(choices: Pick<TestRun, 'deviceId' | 'playsSample'>): Promise<void> {
    running.current?.cancel.abort()
    const [stop, cancel] = [new AbortController(), new AbortController()]
    running.current = { stop, cancel }
    const onState = (next: MicTestState) => cancel.signal.aborted || setState(next)
    onState({ phase: 'starting' })
    window.dispatchEvent(new Event(MIC_TEST_STARTED_EVENT))
    try {
      await runTest({ ...choices, stopped: stop.signal, cancelled: cancel.signal, onState }, startCapture)
    } catch (error) {
      if (!cancel.signal.aborted) console.warn('[MicTest] failed:', error)
      onState({ phase: 'failed', reason: 'error' })
    }
  }

  return { state, start, stop: () => running.current?.stop.abort() }
}

async function runTest(run: TestRun, startCapture: typeof startMicTestCapture): Promise<void> {
  const activity = await captureBlockingSignOut()
  if (activity && activity.state !== 'saving') return run.onState({ phase: 'failed', reason: 'busy' })

  const capture = await startCapture({ deviceId: run.deviceId, signal: run.cancelled })
  if (run.cancelled.aborted) return capture.cancel()
  const sample = run.playsSample ? new Audio(sampleUrl) : null
  // Without the sample the test still tells something.
  sample?.play().catch(() => {})
  await countDown(capture, run)
  sample?.pause()

  if (run.cancelled.aborted) capture.cancel()
  else run.onState({ phase: 'finished', result: await capture.stop() })
}

async function countDown(capture: MicTestCapture, { stopped, cancelled, onState }: TestRun): Promise<void> {
  const ended = AbortSignal.any([stopped, cancelled])
  const startedAt = performance.now()
  while (!ended.aborted) {
    const secondsLeft = MIC_TEST_SECONDS - Math.floor((performance.now() - startedAt) / SECOND)
    if (secondsLeft <= 0) return
    onState({ phase: 'recording', secondsLeft, level: capture.level() })
    await delay(LEVEL_INTERVAL_MS, ended)
  }
}
