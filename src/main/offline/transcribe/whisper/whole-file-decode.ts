import type { WhisperOutput } from '@node/speech/json-output'
import { chunkSegmentsToFileTime } from './chunks'
import { type DecodeCall, decodeArgs } from './decode-call'
import type { ReportProgress } from './progress'
import { assertDiskHasRoom, missingOutputError, readWhisperOutput } from './whisper-cli'

export async function transcribeWholeFile(
  call: DecodeCall,
  vadModelPath: string | null,
  report: ReportProgress,
): Promise<WhisperOutput> {
  const { processors, threads } = call.tuning
  const args = [
    ...['-f', call.wavPath, '-p', String(processors), '--print-progress'],
    ...(vadModelPath ? ['--vad', '--vad-model', vadModelPath] : []),
  ]
  const onLine = (line: string) => {
    const percent = line.match(/progress = *(\d+)%/)?.[1]
    if (percent) report(Number(percent) / 100)
  }
  await threads.use(processors, (count) => call.cli.run([...decodeArgs(call, count), ...args], call.signal, onLine))
  const output = await readWhisperOutput(call.wavPath)
  if (!output) {
    await assertDiskHasRoom(call.folder)
    throw missingOutputError()
  }
  // The last segment can end after the audio does.
  return { ...output, segments: chunkSegmentsToFileTime(output.segments, { start: 0, end: call.durationSec }) }
}
