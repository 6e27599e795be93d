/*
 * Records one voice sample and exposes its progress as a single state: idle, opening, recording,
 * then recorded or a named problem. The hook gives each run two abort signals, one that ends the
 * sample and keeps it, one that throws it away and silences the run. The run checks for other
 * recordings and for access before it opens the microphone, then records in a loop that refreshes
 * the time and level. Whatever way that ends, the tracks are stopped.
 */
import { findChosenMicrophone } from '@renderer/lib/audio/devices/choice'
import { LevelMeter } from '@renderer/lib/audio/levels'
import { type CaptureErrorClass, classifyMicError, ensureMicAccess } from '@renderer/lib/audio/microphone/access'
import { openMeetingMicrophone } from '@renderer/lib/audio/microphone/open'
import { closeContext, stopTracks } from '@renderer/lib/audio/release'
import { startCompressedRecorder } from '@renderer/lib/live/compressed-recorder'
import { getActiveMeetingSnapshot } from '@renderer/meeting/state/active-meeting'
import { LONGEST_VOICE_SAMPLE, SHORTEST_VOICE_SAMPLE } from '@shared/cloud/voices'
import { delay } from '@shared/time/delay'
import { SECOND, type Seconds } from '@shared/time/durations'
import { useEffect, useRef, useState } from 'react'

/** The file must not turn out longer than the service takes. */
const STOPS_BY_ITSELF_AFTER: Seconds = LONGEST_VOICE_SAMPLE - 0.5
/**
 * This is also how often the time limit is checked. A sample can run about 0.1 seconds past its
 * own stop, well inside the half second kept free above.
 */
const REFRESH_MS = 100

export type VoiceRecorderProblem = CaptureErrorClass | 'tooShort' | 'recordingElsewhere' | 'unsupported'

export type VoiceRecorderState =
  | { phase: 'idle' | 'opening' }
  /** `level` is an RMS. */
  | { phase: 'recording'; seconds: Seconds; level: number }
  | { phase: 'recorded'; seconds: Seconds; sample: Blob }
  | { phase: VoiceRecorderProblem }

interface Run {
  /** Ends the sample. */
  stopped: AbortSignal
  /** Nobody wants it any more. */
  left: AbortSignal
  show(state: VoiceRecorderState): void
}

/** Records a sample of the user's own voice with the microphone that meetings use. Nothing is kept after unmount. */
export function useVoiceSampleRecorder() {
  const [state, setState] = useState<VoiceRecorderState>({ phase: 'idle' })
  const running = useRef<{ stop: AbortController; leave: AbortController }>(null)
  // The ref is read at unmount, not at mount, so it is the latest run that gets aborted.
  useEffect(() => () => running.current?.leave.abort(), [])

  function start(): void {
    // A new start drops the run before it, so two runs do not write to the same state.
    running.current?.leave.abort()
    const [stop, leave] = [new AbortController(), new AbortController()]
    running.current = { stop, leave }
    // Once the run has been left, its late results no longer reach the state.
    const show = (next: VoiceRecorderState) => leave.signal.aborted || setState(next)
    show({ phase: 'opening' })
    recordSample({ stopped: stop.signal, left: leave.signal, show }).catch((error) => {
      console.warn('[Voice] sample not recorded:', error)
      show({ phase: 'failed' })
    })
  }

  return {
    state,
    start,
    stop: () => running.current?.stop.abort(),
    reset: () => setState({ phase: 'idle' }),
  }
}

async function recordSample(run: Run): Promise<void> {
  const { left, show } = run
  const { active, mainKind } = await getActiveMeetingSnapshot()
  // Checked before access is asked for and before the microphone is opened, so a recording under
  // way, in this window or another, is not disturbed.
  if (active || mainKind !== 'none') return show({ phase: 'recordingElsewhere' })
  if ((await ensureMicAccess()) === 'denied') return show({ phase: 'denied' })
  const deviceId = await findChosenMicrophone()
  if (left.aborted) return
  const microphone = await openMeetingMicrophone(deviceId, { besideSystemAudio: false, waitsForName: false }).catch(
    async (error: unknown) => show({ phase: await classifyMicError(error) }),
  )
  if (!microphone) return
  try {
    // It may have opened after the person had left.
    if (!left.aborted) await recordStream(microphone.stream, run)
  } finally {
    stopTracks(microphone.stream)
  }
}

async function recordStream(stream: MediaStream, { stopped, left, show }: Run): Promise<void> {
  const recorder = startCompressedRecorder(stream, { logTag: '[Voice]' })
  if (!recorder) return show({ phase: 'unsupported' })
  const startedAt = performance.now()
  // Capped at the longest sample: if the clock jumps, say by 60 seconds while the loop waits, the
  // reported length still does not exceed what the service takes.
  const elapsed = (): Seconds => Math.min((performance.now() - startedAt) / SECOND, LONGEST_VOICE_SAMPLE)
  const context = new AudioContext()
  const meter = new LevelMeter(context.createMediaStreamSource(stream), 1024)
  const ended = AbortSignal.any([stopped, left])
  // Four things end the loop: a stop, a leave, a recorder that has ended on its own, and the time
  // limit. The lines after it tell them apart.
  while (!ended.aborted && recorder.isRecording && elapsed() < STOPS_BY_ITSELF_AFTER) {
    show({ phase: 'recording', seconds: elapsed(), level: meter.readRms() })
    await delay(REFRESH_MS, ended)
  }
  void closeContext(context)
  if (left.aborted) return recorder.discardCompressedRecorder()

  // Read before the recorder is finalized, so the time that takes does not count towards the
  // sample. A sample that is too short is finalized all the same, which ends its recorder.
  const seconds = elapsed()
  const sample = await recorder.finalizeRecorder()
  if (seconds < SHORTEST_VOICE_SAMPLE) return show({ phase: 'tooShort' })
  show(sample ? { phase: 'recorded', seconds, sample } : { phase: 'failed' })
}
