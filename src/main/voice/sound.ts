import { buildWindowWav } from '@node/speech/window-wav'

/** The sound of a conversation as a WAV file: 16 kHz, mono, 16 bits. */
export function toWav(pcm: Uint8Array): Uint8Array {
  const samples = new Int16Array(pcm.length >> 1)
  new Uint8Array(samples.buffer).set(pcm.subarray(0, samples.byteLength))
  return buildWindowWav(samples)
}
