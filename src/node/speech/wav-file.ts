/** Reads and cuts WAV files without holding them in memory. */
import { type FileHandle, open } from 'node:fs/promises'
import {
  assessWavHeader,
  parseWavLayout,
  WAV_HEADER_BYTES,
  WAV_HEADER_PROBE_BYTES,
  type WavLayout,
  wavHeader,
} from '@shared/audio/wav'
import { errorMessage } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'

/** The rate at which every engine listens. */
export const SAMPLE_RATE = 16_000

/** What ffmpeg writes for the speech models. Long tags, such as lyrics, would push the samples beyond where readers look. */
export const SPEECH_WAV_ARGS = ['-map_metadata', '-1', '-ac', '1', '-ar', `${SAMPLE_RATE}`, '-c:a', 'pcm_s16le']

const LAYOUT_PROBE_BYTES = 64 * 1024
const COPY_BYTES = 1024 * 1024

export async function readWavLayout(path: string): Promise<WavLayout> {
  const { head, size } = await readHead(path, LAYOUT_PROBE_BYTES)
  return parseWavLayout(head, size)
}

export function wavDuration(layout: WavLayout): Seconds {
  return layout.dataBytes / bytesPerSecond(layout)
}

/** Returns null when whisper can read the file as it is, else the reason why it can't. */
export async function inspectWavHeaderForTranscode(path: string): Promise<string | null> {
  try {
    const { head, size } = await readHead(path, WAV_HEADER_PROBE_BYTES)
    const assessment = assessWavHeader(head, size)
    return assessment.trustworthy ? null : assessment.reason
  } catch (error) {
    return `could not read WAV header (${errorMessage(error)})`
  }
}

/** Copies a stretch into a new file. Returns the seconds written. */
export async function sliceWav(srcPath: string, startSec: Seconds, endSec: Seconds, outPath: string): Promise<Seconds> {
  const layout = await readWavLayout(srcPath)
  const { position, length } = byteRange(layout, startSec, endSec)
  const buffer = Buffer.allocUnsafe(Math.min(length, COPY_BYTES))
  const copy = async (source: FileHandle, output: FileHandle) => {
    await output.writeFile(wavHeader(layout, length))
    let copied = 0
    while (copied < length) {
      const { bytesRead } = await source.read(buffer, 0, Math.min(buffer.length, length - copied), position + copied)
      if (bytesRead === 0) break
      // Unlike `write`, this throws when the disk takes only a part.
      await output.writeFile(buffer.subarray(0, bytesRead))
      copied += bytesRead
    }
    if (copied < length) await output.write(wavHeader(layout, copied), 0, WAV_HEADER_BYTES, 0)
    return copied / bytesPerSecond(layout)
  }
  return withFile(srcPath, 'r', (source) => withFile(outPath, 'w', (output) => copy(source, output)))
}

/** A stretch as a WAV file of its own, in memory. */
export async function readWavSlice(path: string, startSec: Seconds, endSec: Seconds): Promise<Uint8Array> {
  const layout = await readWavLayout(path)
  const samples = await withFile(path, 'r', (file) => readRange(file, byteRange(layout, startSec, endSec)))
  return Buffer.concat([wavHeader(layout, samples.length), samples])
}

/** Copies stretches into one new file, with silence between them. */
export async function joinWav(srcPath: string, spans: TimeSpan[], gapSec: Seconds, outPath: string): Promise<void> {
  const layout = await readWavLayout(srcPath)
  const ranges = spans.map(({ start, end }) => byteRange(layout, start, end))
  const gap = Buffer.alloc(Math.round(gapSec * layout.sampleRate) * layout.blockAlign)
  const total = ranges.reduce((sum, { length }) => sum + length, gap.length * Math.max(0, ranges.length - 1))
  await withFile(srcPath, 'r', (source) =>
    withFile(outPath, 'w', async (output) => {
      await output.writeFile(wavHeader(layout, total))
      for (const [index, range] of ranges.entries()) {
        if (index > 0) await output.writeFile(gap)
        await output.writeFile(await readRange(source, range))
      }
    }),
  )
}

/**
 * A stretch of a 16-bit file as fractions from -1 to 1, one channel at 16 kHz. From any other format it is good for
 * measuring levels only: the rate is converted by picking samples, and of several channels the loudest is taken.
 */
export async function readWavSamples(path: string, startSec: Seconds, endSec: Seconds): Promise<Float32Array> {
  const layout = await readWavLayout(path)
  if (layout.bitsPerSample !== 16) throw new Error(`samples have ${layout.bitsPerSample} bits, not 16`)
  const { position, length } = byteRange(layout, startSec, endSec)
  const { buffer, bytesRead } = await withFile(path, 'r', (file) => file.read(Buffer.alloc(length), { position }))
  const step = layout.sampleRate / SAMPLE_RATE
  if (step === 1 && layout.channels === 1) return toFractions(new Int16Array(buffer.buffer, 0, bytesRead >> 1))
  const samples = new Float32Array(Math.floor(bytesRead / layout.blockAlign / step))
  for (let index = 0; index < samples.length; index++) {
    const block = Math.floor(index * step) * layout.blockAlign
    let loudest = 0
    for (let channel = 0; channel < layout.channels; channel++) {
      const sample = buffer.readInt16LE(block + channel * 2)
      if (Math.abs(sample) > Math.abs(loudest)) loudest = sample
    }
    samples[index] = loudest / 32_768
  }
  return samples
}

/** Takes 16-bit samples at any address. */
export function readPcm(pcm: Uint8Array): Float32Array {
  return toFractions(new Int16Array(new Uint8Array(pcm).buffer, 0, pcm.length >> 1))
}

function toFractions(pcm: Int16Array): Float32Array {
  const samples = new Float32Array(pcm.length)
  for (let index = 0; index < pcm.length; index++) samples[index] = (pcm[index] ?? 0) / 32_768
  return samples
}

function bytesPerSecond(layout: WavLayout): number {
  return layout.sampleRate * layout.blockAlign
}

function byteRange(layout: WavLayout, startSec: Seconds, endSec: Seconds): { position: number; length: number } {
  const offsetOf = (time: Seconds) =>
    Math.min(layout.dataBytes, Math.floor(Math.max(0, time) * layout.sampleRate) * layout.blockAlign)
  const from = offsetOf(startSec)
  return { position: layout.dataOffset + from, length: Math.max(0, offsetOf(endSec) - from) }
}

async function readRange(file: FileHandle, { position, length }: { position: number; length: number }) {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), { position })
  return buffer.subarray(0, bytesRead)
}

function readHead(path: string, maxBytes: number): Promise<{ head: Uint8Array; size: number }> {
  return withFile(path, 'r', async (file) => {
    const { size } = await file.stat()
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, maxBytes)), { position: 0 })
    return { head: buffer.subarray(0, bytesRead), size }
  })
}

async function withFile<Result>(path: string, flags: string, work: (file: FileHandle) => Promise<Result>) {
  const file = await open(path, flags)
  try {
    return await work(file)
  } finally {
    await file.close()
  }
}
