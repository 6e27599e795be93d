import { createWavBlob } from '@renderer/lib/audio/wav-blob'
import { IncrementalUploader } from '@renderer/lib/upload/incremental-uploader'
import {
  type CompressedRecorder,
  type CompressedRecorderOptions,
  startCompressedRecorder,
} from '../../compressed-recorder'
import { WavBackup } from '../../wav-backup'

const LOG_TAG = '[Recording]'
/** A minute. As blobs the frames leave the page's heap, and the browser may move them to disk. */
const FRAMES_PER_BLOB = 600

interface RecordedAudioOptions {
  sessionId: string
  name: string
  savedStream: MediaStream
  /** Parts that are sent early are noted in a meeting's save row, so a recording without a meeting sends none. */
  isAlone(): boolean
  onRecorderError: CompressedRecorderOptions['onError']
}

/** The three copies of a cloud recording's sound: the compressed file with its upload, the WAV backup and the PCM. */
export class RecordedAudio {
  readonly uploader: IncrementalUploader
  readonly wav: WavBackup
  readonly #recorder: CompressedRecorder | null
  readonly #pcmChunks: Blob[] = []
  readonly #recentFrames: Int16Array<ArrayBuffer>[] = []

  constructor({ sessionId, name, savedStream, isAlone, onRecorderError }: RecordedAudioOptions) {
    this.wav = new WavBackup(sessionId, LOG_TAG)
    this.uploader = new IncrementalUploader(sessionId, `${name}.webm`)
    this.#recorder = startCompressedRecorder(savedStream, {
      logTag: LOG_TAG,
      onChunk: (chunk) => isAlone() || this.#upload(chunk),
      onError: (error) => {
        this.uploader.abort('the recorder failed')
        onRecorderError?.(error)
      },
    })
  }

  get isUploading(): boolean {
    return this.#recorder?.isRecording === true && this.uploader.getState() !== 'failed'
  }

  write(frame: Int16Array<ArrayBuffer>): void {
    this.wav.write(frame)
    this.#recentFrames.push(frame)
    if (this.#recentFrames.length >= FRAMES_PER_BLOB) this.#pcmChunks.push(new Blob(this.#recentFrames.splice(0)))
  }

  setPaused(isPaused: boolean): void {
    if (isPaused) this.#recorder?.pause()
    else this.#recorder?.resume()
  }

  /** The whole recording: the compressed file, or a WAV where that is missing or cut short. Null without sound. */
  async finalize(): Promise<Blob | null> {
    const [compressed] = await Promise.all([this.#recorder?.finalizeRecorder(), this.wav.finalize()])
    const pcm = [...this.#pcmChunks.splice(0), ...this.#recentFrames.splice(0)]
    if (pcm.length > 0 && compressed && !this.#recorder?.isIncomplete) return compressed
    this.uploader.abort('the compressed file is not whole')
    return pcm.length > 0 ? createWavBlob(pcm) : null
  }

  #upload(chunk: Blob): void {
    if (this.uploader.getState() === 'failed') return
    this.uploader.pushChunk(chunk).catch((error: unknown) => {
      console.warn('[Recording] IncrementalUploader.pushChunk failed (will fall back to burst on finalize):', error)
    })
  }
}
