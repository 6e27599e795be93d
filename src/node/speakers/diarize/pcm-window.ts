/** The engine reads 16 kHz mono 16-bit WAV files, a stretch at a time. */
import { readWavLayout, readWavSamples, SAMPLE_RATE, wavDuration } from '@node/speech/wav-file'
import type { WavLayout } from '@shared/audio/wav'
import type { Seconds } from '@shared/time/durations'

export const SHERPA_SAMPLE_RATE = SAMPLE_RATE

function isPcm16Mono({ channels, bitsPerSample, sampleRate }: WavLayout): boolean {
  return channels === 1 && bitsPerSample === 16 && sampleRate === SHERPA_SAMPLE_RATE
}

/** Null for a file that can't be read, has another format, or holds no sound. */
export async function pcm16MonoDurationSec(path: string): Promise<Seconds | null> {
  const layout = await readWavLayout(path).catch(() => null)
  return layout && isPcm16Mono(layout) && layout.dataBytes > 0 ? wavDuration(layout) : null
}

/** Returns the samples of a stretch, cut to the file's length, and the time of the first. */
export async function readPcm16MonoWindow(
  path: string,
  startSec: Seconds,
  endSec: Seconds,
): Promise<{ samples: Float32Array; startSec: Seconds }> {
  if (!isPcm16Mono(await readWavLayout(path))) throw new Error(`Not a 16 kHz mono 16-bit WAV file: ${path}`)
  const firstSample = Math.floor(Math.max(0, startSec) * SHERPA_SAMPLE_RATE)
  return { samples: await readWavSamples(path, startSec, endSec), startSec: firstSample / SHERPA_SAMPLE_RATE }
}
