import type { Seconds } from '@shared/time/durations'
import type { DecodeTuning } from './decode-tuning'
import type { WhisperCli } from './whisper-cli'

/** What the steps of one transcription share. */
export interface DecodeCall {
  cli: WhisperCli
  signal: AbortSignal
  /** Temporary, and deleted when the call ends. */
  folder: string
  /** The audio as whisper can read it, in `folder`. */
  wavPath: string
  durationSec: Seconds
  modelPath: string
  noTimestamps: boolean
  fallbackModelPath?: string
  /** A code that whisper knows, or `auto`. */
  language: string
  tuning: DecodeTuning
}

/** The arguments of every decode. `-mc 0` keeps whisper from reading its own earlier text, which is how it falls into loops. */
export function decodeArgs(call: DecodeCall, threads: number, contextArgs = ['-mc', '0']): string[] {
  const { beam, extraArgs } = call.tuning
  return [
    ...['-m', call.modelPath, '-oj', '-l', call.language],
    ...['-t', String(threads)],
    ...['-bo', String(beam), '-bs', String(beam)],
    ...contextArgs,
    ...extraArgs,
    ...(call.noTimestamps ? ['-nt'] : []),
  ]
}
