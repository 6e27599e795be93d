import { join } from 'node:path'
import { withTemporaryFolder } from '@main/files/temporary'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import type { WhisperTranscriber } from '@node/speech/transcriber'
import { sliceWav } from '@node/speech/wav-file'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { lengthOf, type TimeSpan } from '@shared/time/spans'
import { JOIN_CONTEXT_SEC } from './joins'
import { type PassSegment, widen } from './lines'

/** Whisper takes as long for a shorter window as for this much, so those say little about its speed. */
const MIN_MEASURED_WINDOW_SEC = 30

interface Recording {
  wavPath: string
  durationSec: Seconds
  language: string
}

interface Engine {
  transcriber: WhisperTranscriber
  modelPath: string
  activity: LocalTranscriptionActivity
  releaseGpu(): Promise<void>
}

/** Runs the file engine on stretches of a saved WAV. From a decode until `pause` it counts as a local transcription. */
export class WindowTranscriber {
  readonly measured: { audioSec: Seconds; workMs: Milliseconds } = { audioSec: 0, workMs: 0 }
  #isActive = false
  #running = new AbortController()

  constructor(
    private readonly recording: Recording,
    private readonly engine: Engine,
  ) {}

  /** Also returns what is said shortly before and after the window. */
  async transcribe(window: TimeSpan, onProgress: (percent: number) => void): Promise<PassSegment[]> {
    const { wavPath, durationSec, language } = this.recording
    this.#running = new AbortController()
    const { signal } = this.#running
    await this.#activate()
    const heard = widen(window, JOIN_CONTEXT_SEC)
    const isWhole = heard.start === 0 && heard.end >= durationSec
    const startedAt = performance.now()
    const { segments } = await withTemporaryFolder(async (folder) => {
      const path = isWhole ? wavPath : join(folder, 'window.wav')
      if (!isWhole) await sliceWav(wavPath, heard.start, Math.min(heard.end, durationSec), path)
      signal.throwIfAborted()
      return this.engine.transcriber.transcribe(path, { language, onProgress })
    })
    if (segments.length > 0 && (isWhole || lengthOf(heard) >= MIN_MEASURED_WINDOW_SEC)) {
      this.measured.audioSec += Math.min(lengthOf(heard), durationSec)
      this.measured.workMs += performance.now() - startedAt
    }
    return segments.map(({ start, end, text }) => ({ start: heard.start + start, end: heard.start + end, text }))
  }

  cancel(): void {
    this.#running.abort()
    this.engine.transcriber.cancel?.()
  }

  pause(): void {
    if (this.#isActive) this.engine.activity.endLocalTranscription()
    this.#isActive = false
  }

  async #activate(): Promise<void> {
    if (this.#isActive) return
    this.#isActive = true
    this.engine.activity.beginLocalTranscription()
    await this.engine.releaseGpu()
    await this.engine.transcriber.load(this.engine.modelPath)
  }
}
