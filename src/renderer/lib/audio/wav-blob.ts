import { wavHeader } from '@shared/audio/wav'

/** A WAV file of mono 16-bit samples. Chunks that are Blobs stay outside the page's heap. */
export function createWavBlob(chunks: readonly (Int16Array<ArrayBuffer> | Blob)[], sampleRate = 16_000): Blob {
  const samples = new Blob([...chunks])
  const header = wavHeader({ channels: 1, sampleRate, blockAlign: 2, bitsPerSample: 16 }, samples.size)
  return new Blob([Uint8Array.from(header), samples], { type: 'audio/wav' })
}
