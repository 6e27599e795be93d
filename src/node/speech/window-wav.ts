/** The WAV files of live windows: 16 kHz, mono, 16 bits, with the plain 44-byte header. */
import { open } from 'node:fs/promises'
import { WAV_HEADER_BYTES, wavHeader } from '@shared/audio/wav'
import type { Seconds } from '@shared/time/durations'

export const SAMPLING_RATE = 16_000

const FORMAT = { channels: 1, sampleRate: SAMPLING_RATE, blockAlign: 2, bitsPerSample: 16 }
const DATA_SIZE_OFFSET = 40

export function buildWindowWav(pcm: Int16Array): Uint8Array {
  return Buffer.concat([wavHeader(FORMAT, pcm.byteLength), new Uint8Array(pcm.buffer, pcm.byteOffset, pcm.byteLength)])
}

export function buildSilenceWav(seconds: Seconds): Uint8Array {
  return buildWindowWav(new Int16Array(Math.round(seconds * SAMPLING_RATE)))
}

/** Returns 0 for a file that can't be read. */
export async function durationSecondsFromWav(path: string): Promise<Seconds> {
  const file = await open(path).catch(() => null)
  if (!file) return 0
  try {
    const available = (await file.stat()).size - WAV_HEADER_BYTES
    if (available < 0) return 0
    const { buffer } = await file.read(Buffer.alloc(WAV_HEADER_BYTES), { position: 0 })
    const declared = buffer.readUInt32LE(DATA_SIZE_OFFSET)
    return (declared > 0 && declared <= available ? declared : available) / (SAMPLING_RATE * FORMAT.blockAlign)
  } catch {
    return 0
  } finally {
    await file.close()
  }
}
