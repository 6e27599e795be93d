import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buildWindowWav, SAMPLING_RATE } from '@node/speech/window-wav'

/** Writes the samples to `<name>-000000.wav` for the time of `work`. */
export async function withWavFile<Result>(
  { folder, name, index }: { folder: string; name: string; index: number },
  pcm: Int16Array,
  work: (path: string) => Promise<Result>,
): Promise<Result> {
  const path = join(folder, `${name}-${String(index).padStart(6, '0')}.wav`)
  try {
    await writeFile(path, buildWindowWav(padToOneSecond(pcm)))
    return await work(path)
  } finally {
    await rm(path, { force: true }).catch(() => {})
  }
}

/** Whisper refuses a shorter file, and with word alignment it crashes on one. */
function padToOneSecond(pcm: Int16Array): Int16Array {
  if (pcm.length >= SAMPLING_RATE) return pcm
  const padded = new Int16Array(SAMPLING_RATE)
  padded.set(pcm)
  return padded
}
