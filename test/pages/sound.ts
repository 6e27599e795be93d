import { wavHeader } from '@shared/audio/wav'
import { onTestFinished, vi } from 'vitest'

/** Closed when the test has ended. */
export function createAudioContext(): AudioContext {
  const context = new AudioContext({ sampleRate: 48_000 })
  onTestFinished(() => context.close().catch(() => {}))
  return context
}

/** The address of a file with nothing to hear. */
export function silence(seconds: number): string {
  const format = { channels: 1, sampleRate: 8000, blockAlign: 2, bitsPerSample: 16 }
  const bytes = seconds * 16_000
  return URL.createObjectURL(new Blob([wavHeader(format, bytes).slice(), new Uint8Array(bytes)], { type: 'audio/wav' }))
}

/** A node whose every sample is `value`. */
export function constantNode(context: BaseAudioContext, value: number): AudioNode {
  const source = new ConstantSourceNode(context, { offset: value })
  source.start()
  return source
}

/** A live stream whose every sample is `value`, in place of a device. */
export function constantStream(value: number): MediaStream {
  const context = createAudioContext()
  const destination = new MediaStreamAudioDestinationNode(context, { channelCount: 1 })
  constantNode(context, value).connect(destination)
  return destination.stream
}

/** As when its device is unplugged. */
export function endStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) {
    track.stop()
    track.dispatchEvent(new Event('ended'))
  }
}

/** Returns a getter of the first recorder that starts from now on. */
export function watchMediaRecorder(): () => MediaRecorder {
  const start = vi.spyOn(MediaRecorder.prototype, 'start')
  onTestFinished(() => start.mockRestore())
  return () => start.mock.contexts[0] as MediaRecorder
}
