/*
 * Checks the reading and cutting of WAV files, the conversion of other media to WAV, and the
 * memory for probe results. Most sources are made on the spot, either byte by byte or by the real
 * ffmpeg, which must therefore be installed. Failures that are hard to provoke come from shell
 * scripts put in ffmpeg's place. The conversion tests also look into the temporary folder
 * afterwards, since neither a failure nor a cleanup may leave a file there.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { ProbeCache } from '@main/media/probe'
import { getUserDataDir } from '@main/shell'
import {
  inspectWavHeaderForTranscode,
  readWavLayout,
  readWavSamples,
  sliceWav,
  wavDuration,
} from '@node/speech/wav-file'
import { wavHeader } from '@shared/audio/wav'
import { installFfmpeg } from '@test/fixtures/scripted-ffmpeg'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { beforeEach, describe, expect, test } from 'vitest'
import { AUDIO_PROBLEMS } from './problems'
import { framePeak } from './silence-gate'
import { cleanupTranscodedWav, resolveTranscodeCeilingMs, transcodeToWav16kMono } from './transcode'

/**
 * One second is 16,000 samples of 2 bytes, hence the 32,000 in the sizes below.
 */
const MONO = { channels: 1, sampleRate: 16_000, blockAlign: 2, bitsPerSample: 16 }

let folder: string

beforeEach(() => {
  installFakeShell()
  folder = temporaryFolder()
})

/**
 * Lists the folder that conversions write to, which the tests expect to find empty at the end.
 */
const temporaryFiles = () => readdirSync(join(getUserDataDir(), 'temporary'))

/**
 * Joins the parts in order. Without any, the file is empty.
 */
function write(name: string, ...parts: (string | Uint8Array)[]): string {
  writeFileSync(join(folder, name), Buffer.concat(parts.map((part) => Buffer.from(part))))
  return join(folder, name)
}

/**
 * `source` is a filter description, so ffmpeg synthesizes the sound or picture and needs no input
 * file.
 */
function generate(name: string, source: string, ...options: string[]): string {
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...options, join(folder, name)])
  return join(folder, name)
}

describe('a WAV file', () => {
  const header = (declared: number) => wavHeader(MONO, declared)
  // The 44 bytes of a header are cut at 36, where its data chunk begins, so that cases can put
  // something between or leave a part out.
  const [start, data, samples] = [header(100).subarray(0, 36), header(100).subarray(36), new Uint8Array(100)]

  // The LIST chunk declares 3 bytes and is padded to 4. With its 8 bytes of header it moves the
  // data from 44 to 56.
  test.each([
    { name: 'that is whole', parts: [header(100)], dataOffset: 44, isTrusted: true },
    { name: 'with an odd chunk', parts: [start, 'LIST\x03\0\0\0abc\0', data], dataOffset: 56, isTrusted: true },
    { name: 'whose length was never written', parts: [header(0)], dataOffset: 44, isTrusted: false },
    { name: 'that was cut short', parts: [header(9000)], dataOffset: 44, isTrusted: false },
  ])('$name is read to its end', async ({ parts, dataOffset, isTrusted }) => {
    const path = write('a.wav', ...parts, samples)
    // Each case holds 100 bytes of sound, and the layout must say so even where the header
    // declares 0 or 9000.
    expect(await readWavLayout(path)).toEqual({ ...MONO, dataOffset, dataBytes: 100 })
    // Null means that the header agrees with the file. Otherwise the result is a reason.
    expect((await inspectWavHeaderForTranscode(path)) === null).toBe(isTrusted)
  })

  // Byte 20 holds the format code. Cutting at 12 leaves the fmt chunk out, and cutting at 24 ends
  // the file inside it.
  test.each([
    { error: 'not a RIFF/WAVE file', parts: [] },
    { error: 'unsupported WAV format 3', parts: [start.with(20, 3), data] },
    { error: 'WAV data before fmt', parts: [start.subarray(0, 12), data] },
    { error: 'WAV has no data chunk', parts: [start.subarray(0, 24)] },
  ])('is refused: $error', async ({ error, parts }) => {
    const path = write('a.wav', ...parts)
    await expect(readWavLayout(path)).rejects.toThrow(error)
    expect(await inspectWavHeaderForTranscode(path)).toBe(error)
  })

  // The sound lasts 40 s, so a cut from 2 to 99 ends after 38 s. An end before the start leaves a
  // header without samples.
  test.each([
    { from: 1, to: 2.5, seconds: 1.5 },
    { from: 2, to: 99, seconds: 38 },
    { from: 2, to: 1, seconds: 0 },
  ])('is cut from $from to $to s', async ({ from, to, seconds }) => {
    // 251 doesn't divide 32,000, so each second starts at another value and a cut at the wrong
    // place shows.
    const sound = Uint8Array.from({ length: 40 * 32_000 }, (_, index) => index % 251)
    const slice = join(folder, 'slice.wav')
    expect(await sliceWav(write('a.wav', header(sound.length), sound), from, to, slice)).toBe(seconds)
    const expected = [header(seconds * 32_000), sound.subarray(from * 32_000, (from + seconds) * 32_000)]
    expect(readFileSync(slice).equals(Buffer.concat(expected))).toBe(true)
  })

  // The left channel is silent and the right one jumps to 0.5 after a second. Reading only the
  // left would give 0, and the average 0.25.
  test('in stereo at another rate gives the levels of its louder channel', async () => {
    const path = generate('a.wav', 'aevalsrc=0|0.5*gte(t\\,1):s=48000:d=2')
    expect(framePeak(await readWavSamples(path, 0, 0.9))).toBe(0)
    // The file ends at 2 s, so half a second remains: 8000 samples at 16,000 per second.
    expect(await readWavSamples(path, 1.5, 3)).toEqual(new Float32Array(8000).fill(0.5))
  })
})

describe('a conversion', () => {
  test('gives the format of the engines, levelled and shortened on request', async () => {
    const source = generate('quiet.flac', 'aevalsrc=0.01*sin(2000*t):s=44100:c=stereo:d=12')
    const plain = await transcodeToWav16kMono(source)
    const levelled = await transcodeToWav16kMono(source, { levelSpeech: true, maxDurationSeconds: 8 })

    expect(await readWavLayout(plain)).toMatchObject({ ...MONO, dataBytes: 12 * 32_000 })
    expect(wavDuration(await readWavLayout(levelled))).toBe(8)
    // The source peaks at about 0.01. The plain conversion keeps it that quiet, and only the
    // levelled one raises it.
    expect(framePeak(await readWavSamples(plain, 6, 7))).toBeLessThan(0.02)
    expect(framePeak(await readWavSamples(levelled, 6, 7))).toBeGreaterThan(0.3)

    // Cleaning up twice must not fail, and neither the source nor a path that climbs out of the
    // folder is a file to delete.
    for (const path of [plain, plain, levelled, source, `${dirname(plain)}/../../x.wav`])
      await cleanupTranscodedWav(path)
    expect(temporaryFiles()).toEqual([])
    expect(existsSync(source)).toBe(true)
  })

  // The playlist points to a sound file that exists, so a refusal can't come from a missing
  // target.
  const playlist = (text: (target: string) => string) => write('list.mp3', text(generate('other.mp3', 'sine=d=1')))

  // The text file is named after the message for a full disk, which must not make it pass for one:
  // the code stays NOT_MEDIA.
  test.each([
    { name: 'an empty file', code: 'EMPTY_FILE', make: () => write('a.mp3') },
    { name: 'text', code: 'NOT_MEDIA', make: () => write('No space left.mp3', 'Dear Anna,\n'.repeat(50)) },
    { name: 'a video without sound', code: 'NO_AUDIO', make: () => generate('a.mp4', 'color=s=16x16:d=0.2') },
    { name: 'a missing file', code: 'SOURCE_MISSING', make: () => join(folder, 'gone.mp3') },
    { name: 'a list of files', code: 'PLAYLIST', make: () => playlist(() => 'ffconcat version 1.0\nfile other.mp3\n') },
    {
      name: 'a playlist',
      code: 'PLAYLIST',
      make: () => playlist((target) => `#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n${target}\n#EXT-X-ENDLIST\n`),
    },
  ] as const)('of $name says what is wrong, and does not name the file', async ({ code, make }) => {
    // The end of ffmpeg's messages is kept for diagnosis, but without the folder of the source.
    const detail = { reason: 'exit-code', exitCode: 1, stderrTail: expect.not.stringContaining(folder) }
    const expected = { code, message: AUDIO_PROBLEMS[code], detail }
    await expect(transcodeToWav16kMono(make())).rejects.toMatchObject(expected)
    expect(temporaryFiles()).toEqual([])
  })

  // The empty loop leaves the last argument in `output`, which is where ffmpeg is told to write.
  // The script then leaves an unfinished file there.
  const WRITE_A_PART = 'for output; do :; done; echo part > "$output"'

  // The stalled script ignores the polite signal to stop, and `exec` passes that on to `sleep`.
  // The one for the ceiling keeps reporting progress, so only the total time can end it. An exit
  // code of 0 without an output file is a failure as well.
  test.each([
    { reason: 'stalled', script: `trap '' TERM; ${WRITE_A_PART}; exec sleep 60`, options: { stallTimeoutMs: 100 } },
    { reason: 'ceiling', script: 'while echo progress=continue; do sleep 0.02; done', options: { ceilingMs: 100 } },
    { reason: 'aborted', script: 'exec sleep 60', options: { signal: AbortSignal.abort() }, code: 'CANCELLED' },
    { reason: 'missing-output', script: 'exit 0', code: 'CONVERSION_FAILED' },
    // ffmpeg 5 reports a full disk and can still end with code 0.
    ...[0, 1].map((exitCode) => ({
      reason: 'exit-code',
      script: `${WRITE_A_PART}; echo 'Error writing trailer: No space left on device' >&2; exit ${exitCode}`,
      code: 'DISK_FULL',
    })),
  ])('that ends as $reason leaves no file', async ({ reason, script, options, code = 'CONVERSION_STUCK' }) => {
    installFfmpeg(script)
    await expect(transcodeToWav16kMono(write('a.mp3', 'x'), options)).rejects.toMatchObject({
      code,
      detail: { reason },
    })
    expect(temporaryFiles()).toEqual([])
  })

  // An unknown or negative size gets the minimum of two minutes, 200 MB gets 400 s, and a huge
  // file stops at two hours.
  test('may take longer for a larger file', () => {
    const limits = [Number.NaN, -5, 200, 1e7].map((megabytes) => resolveTranscodeCeilingMs(megabytes * 2 ** 20))
    expect(limits).toEqual([120_000, 120_000, 400_000, 7_200_000])
  })
})

test('a probe is remembered until the file changes or 200 others were used', async () => {
  const cache = new ProbeCache()
  const path = generate('a.flac', 'sine=r=8000:d=2')
  const probe = {
    hasAudio: true,
    hasVideo: false,
    frameRate: null,
    frameSize: null,
    sampleRate: 8000,
    channels: 1,
    audioBitRate: null,
    duration: 2,
  }
  expect(await cache.probe(path)).toEqual(probe)

  const others = Array.from({ length: 200 }, (_, index) => write(`${index}.mp3`))
  for (const other of others) {
    // Reading the first entry before each write keeps it recently used. The last write therefore
    // pushes out "0.mp3", the oldest of the others.
    await cache.getCachedProbe(path)
    await cache.setCachedProbe(other, probe)
  }
  expect(await cache.getCachedProbe(join(folder, '0.mp3'))).toBeNull()
  expect(await cache.getCachedProbe(path)).toEqual(probe)
  // Only the time of change differs now, and that alone must make the entry stale.
  utimesSync(path, 1, 1)
  expect(await cache.getCachedProbe(path)).toBeNull()
})
