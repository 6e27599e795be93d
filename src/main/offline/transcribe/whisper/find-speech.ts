import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { normaliseRegions } from '../auto/plan-chunks'
import type { DecodeCall } from './decode-call'

export interface FoundSpeech {
  /** In time order and without overlaps. */
  regions: TimeSpan[]
  /** The code of the language that whisper hears; null when nobody speaks. */
  detected: string | null
}

/** Has whisper look for speech and its language. It decodes nothing. */
export async function findSpeech(
  call: Pick<DecodeCall, 'cli' | 'signal' | 'modelPath' | 'wavPath' | 'language'> & { durationSec: Seconds },
  vadModelPath: string,
  threads: number,
): Promise<FoundSpeech> {
  const args = [
    ...['-m', call.modelPath, '-f', call.wavPath, '-t', String(threads)],
    ...['--vad', '--vad-model', vadModelPath, '--vad-speech-pad-ms', '300', '--vad-max-speech-duration-s', '30'],
    ...['-dl', '-l', call.language],
  ]
  const regions: TimeSpan[] = []
  let detected = null as string | null
  await call.cli.run(args, call.signal, (line) => {
    regions.push(...parseVadSegments(line))
    detected ??= parseWhisperDetectedLanguage(line)
  })
  return { regions: normaliseRegions(regions, call.durationSec), detected }
}

/** Reads what `whisper-cli` prints while it looks for speech. */
export function parseVadSegments(output: string): TimeSpan[] {
  const matches = output.matchAll(/VAD segment \d+: start = ([\d.]+), end = ([\d.]+)/g)
  const regions = Array.from(matches, ([, start, end]) => ({ start: Number(start), end: Number(end) }))
  return regions.filter(({ start, end }) => Number.isFinite(end) && end > start)
}

function parseWhisperDetectedLanguage(output: string): string | null {
  return output.match(/auto-detected language: ([a-z]+)/)?.[1] ?? null
}
