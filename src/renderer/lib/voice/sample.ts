/** Records the short clips that voiceprints are made from: 16 kHz mono PCM of 16 bits. */

import { PCM_FRAME_MS, PCM_FRAME_SAMPLES } from '@renderer/lib/audio/capture-graph'
import { findChosenMicrophone } from '@renderer/lib/audio/devices/choice'
import { openCaptureGraph } from '@renderer/lib/audio/graph/open'
import { createWavBlob } from '@renderer/lib/audio/wav-blob'
import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import { SHORTEST_VOICE_SAMPLE } from '@shared/cloud/voices'
import { frameIsVoice } from '@shared/live-speakers/voice-level'
import { delay } from '@shared/time/delay'
import type { Milliseconds, Seconds } from '@shared/time/durations'

/** The message of the error with which `done` rejects after `cancel`. */
export const VOICE_SAMPLE_CANCELLED = 'The voice sample was cancelled'

/** So long after enough speech, the sentence has ended. */
const END_OF_SPEECH_MS = 600
const READING_INTERVAL_MS = 100

export type VoiceClip = Uint8Array<ArrayBuffer>

interface VoiceSampleOptions {
  /** How much speech is wanted. */
  targetMs: Milliseconds
  /** The longest clip, with its pauses. */
  maxMs: Milliseconds
  onProgress?(voicedMs: Milliseconds): void
  /** By default a conversation that runs on this computer is recorded, so that a person on the call can be heard. */
  source?: 'microphone'
}

interface VoiceSampleCapture {
  done: Promise<VoiceClip>
  /** Ends the clip here, however much was said. */
  finish(): void
  /** Releases the microphone at once, and keeps nothing. */
  cancel(): void
}

interface Levels {
  voicedMs: Milliseconds
  /** Since the last word. */
  quietMs: Milliseconds
  totalMs: Milliseconds
}

interface SampleSource {
  /** Null when nothing more will come. */
  readLevels(): Promise<Levels | null>
  take(): Promise<VoiceClip>
  close(): void
}

/** Resolves once it listens. Whoever has gone by then has to cancel. */
export async function startVoiceSample(
  options: VoiceSampleOptions,
  openGraph = openCaptureGraph,
): Promise<VoiceSampleCapture> {
  const conversation = options.source === 'microphone' ? null : await openConversation(options.maxMs)
  return record(conversation ?? (await openMicrophone(openGraph)), options)
}

/** The whole of it. Rejects with the signal's reason, also when the microphone opens only after that. */
export async function recordVoiceSample(options: VoiceSampleOptions, signal: AbortSignal): Promise<VoiceClip> {
  signal.throwIfAborted()
  const capture = await startVoiceSample(options)
  if (signal.aborted) capture.cancel()
  signal.throwIfAborted()
  signal.addEventListener('abort', capture.cancel, { once: true })
  try {
    return await capture.done
  } finally {
    signal.removeEventListener('abort', capture.cancel)
    signal.throwIfAborted()
  }
}

export function captureFinished(
  { voicedMs, quietMs, totalMs }: Levels,
  { targetMs, maxMs }: Pick<VoiceSampleOptions, 'targetMs' | 'maxMs'>,
): boolean {
  return (voicedMs >= targetMs && quietMs >= END_OF_SPEECH_MS) || totalMs >= maxMs
}

export function pcm16WavBlob(samples: VoiceClip | Int16Array<ArrayBuffer>, sampleRate?: number): Blob {
  return createWavBlob([new Blob([samples])], sampleRate)
}

/** Leaves out what is further than `marginMs` from any speech. */
export function withoutPauses(clip: VoiceClip, marginMs: Milliseconds): VoiceClip {
  const samples = new Int16Array(clip.buffer, clip.byteOffset, Math.floor(clip.byteLength / 2))
  const count = Math.ceil(samples.length / PCM_FRAME_SAMPLES)
  const frames = Array.from({ length: count }, (_, index) =>
    samples.slice(index * PCM_FRAME_SAMPLES, (index + 1) * PCM_FRAME_SAMPLES),
  )
  const voiced = frames.map(frameIsVoice)
  const margin = Math.ceil(marginMs / PCM_FRAME_MS)
  const kept = frames.filter((_, index) => voiced.slice(Math.max(0, index - margin), index + margin + 1).includes(true))
  const result = new Int16Array(kept.reduce((sum, frame) => sum + frame.length, 0))
  let offset = 0
  for (const frame of kept) {
    result.set(frame, offset)
    offset += frame.length
  }
  return new Uint8Array(result.buffer)
}

/** How much more speech a sample needs. */
export function voiceSecondsNeeded(seconds: Seconds): Seconds {
  return Math.max(0, Math.ceil(SHORTEST_VOICE_SAMPLE - seconds))
}

function record(source: SampleSource, options: VoiceSampleOptions): VoiceSampleCapture {
  const ending = new AbortController()
  let isCancelled = false

  async function listen(): Promise<VoiceClip> {
    // In a paused conversation no sound arrives, so the clock ends the capture too.
    const latestEnd = performance.now() + options.maxMs
    while (!ending.signal.aborted && performance.now() < latestEnd) {
      await delay(READING_INTERVAL_MS, ending.signal)
      const levels = isCancelled ? null : await source.readLevels()
      if (!levels) break
      if (!ending.signal.aborted) options.onProgress?.(levels.voicedMs)
      if (captureFinished(levels, options)) break
    }
    const clip = isCancelled ? null : await source.take()
    if (!clip || isCancelled) throw new Error(VOICE_SAMPLE_CANCELLED)
    return clip
  }

  const done = listen().finally(source.close)
  // A caller that cancels may never look at it.
  done.catch(() => {})
  return {
    done,
    finish: () => ending.abort(),
    cancel() {
      isCancelled = true
      source.close()
      ending.abort()
    },
  }
}

/** Null when no conversation runs on this computer. */
async function openConversation(maxMs: Milliseconds): Promise<SampleSource | null> {
  const { speakers } = desktop.offline
  const capture = await speakers.captureStart(maxMs).catch((error: unknown) => {
    if (isUnserved(error)) return null
    throw error
  })
  if (!capture?.ok) return null
  let isOpen = true
  return {
    async readLevels() {
      const levels = await speakers.captureProgress(capture.id)
      return levels.ok && !levels.full ? levels : null
    },
    async take() {
      isOpen = false
      const taken = await speakers.captureTake(capture.id)
      if (!taken.ok) throw new Error('The conversation has ended')
      return new Uint8Array(taken.pcm)
    },
    close() {
      if (isOpen) speakers.captureCancel(capture.id).catch(logFailure('[VoiceSample] capture not cancelled:'))
      isOpen = false
    },
  }
}

async function openMicrophone(openGraph: typeof openCaptureGraph): Promise<SampleSource> {
  const graph = await openGraph({ source: 'microphone', micDeviceId: await findChosenMicrophone() })
  const levels: Levels = { voicedMs: 0, quietMs: 0, totalMs: 0 }
  const frames: Int16Array<ArrayBuffer>[] = []
  graph.on('frame', ({ samples }) => {
    frames.push(samples)
    levels.totalMs += PCM_FRAME_MS
    if (frameIsVoice(samples)) {
      levels.voicedMs += PCM_FRAME_MS
      levels.quietMs = 0
    } else {
      levels.quietMs += PCM_FRAME_MS
    }
  })
  graph.setPaused(false)
  return {
    readLevels: async () => levels,
    take: async () => new Uint8Array(await new Blob(frames).arrayBuffer()),
    close: () => void graph.close(),
  }
}
