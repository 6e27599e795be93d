/** Cuts stretches of the audio into files and decodes them, many in each run of `whisper-cli`. */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createLogger } from '@node/log'
import type { WhisperSegment } from '@node/speech/transcriber'
import { sliceWav } from '@node/speech/wav-file'
import type { TimeSpan } from '@shared/time/spans'
import { chunkSegmentsToFileTime, groupChunkRuns, spreadOverChunk } from './chunks'
import { type DecodeCall, decodeArgs } from './decode-call'
import type { ReportProgress } from './progress'
import { assertDiskHasRoom, readWhisperOutput } from './whisper-cli'

const log = createLogger('whisper-cli')

/** Up to five minutes of speech. After that, other programs may want more or fewer cores. */
const FILES_PER_CHOICE = 10

interface Pass {
  /** The files are named with this and a number. */
  prefix: string
  contextArgs?: string[]
  report: ReportProgress
}

interface SpanFile extends TimeSpan {
  path: string
  /** Null until whisper has written its output. */
  segments: WhisperSegment[] | null
}

/** Returns each span's segments in file time, or null where whisper wrote nothing in two tries. */
export async function decodeSpans(call: DecodeCall, spans: TimeSpan[], pass: Pass): Promise<SpanFile['segments'][]> {
  const files = spans.map(({ start, end }, index): SpanFile => {
    return { start, end, path: join(call.folder, `${pass.prefix}${index}.wav`), segments: null }
  })
  const undecoded = () => files.filter(({ segments }) => !segments)
  let saved = 0
  const onLine = (line: string) => {
    if (line.includes('saving output to')) pass.report(++saved / files.length)
  }
  await decodeSideBySide(call, files, pass, onLine)
  await decodeSideBySide(call, undecoded(), pass, onLine)
  for (const { start, end } of undecoded()) log.warn(`no output for the audio from ${start} to ${end} s`)
  return files.map(({ segments }) => segments)
}

/** When one worker fails the others are stopped, and all have ended before this rejects. */
async function decodeSideBySide(call: DecodeCall, files: SpanFile[], pass: Pass, onLine: (line: string) => void) {
  // The tuning goes by the run before, which may have been on the processor. The card's memory holds one model, not several.
  const workers = Math.min(call.cli.isOnGraphicsCard ? 1 : call.tuning.processors, files.length)
  const failure = new AbortController()
  const workerCall = { ...call, signal: AbortSignal.any([call.signal, failure.signal]) }
  const { threads } = call.tuning
  const runProgram = (paths: string[]) =>
    threads.use(workers, (count) => {
      const args = [...decodeArgs(call, count, pass.contextArgs), '-p', '1', ...paths]
      return call.cli.run(args, workerCall.signal, onLine)
    })
  const work = async (worker: number) => {
    const share = files.filter((_, index) => index % workers === worker)
    for (const run of groupChunkRuns(share, threads.areFixed ? undefined : FILES_PER_CHOICE)) {
      await decodeRun(workerCall, run, runProgram)
    }
  }
  await Promise.all(Array.from({ length: workers }, (_, worker) => work(worker).catch((error) => failure.abort(error))))
  failure.signal.throwIfAborted()
}

async function decodeRun(call: DecodeCall, files: SpanFile[], runProgram: (paths: string[]) => Promise<void>) {
  for (const { start, end, path } of files) {
    call.signal.throwIfAborted()
    await sliceWav(call.wavPath, start, end, path)
  }
  await runProgram(files.map(({ path }) => path))
  const place = call.noTimestamps ? spreadOverChunk : chunkSegmentsToFileTime
  for (const file of files) {
    const output = await readWhisperOutput(file.path)
    if (output) file.segments = place(output.segments, file)
    else await assertDiskHasRoom(call.folder)
  }
  for (const { path } of files) await rm(path, { force: true })
}
