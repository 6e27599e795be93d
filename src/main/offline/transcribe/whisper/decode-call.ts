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

/**
 * The arguments of every decode. The threads are divided among the parts that run side by side: with more threads than
 * cores, whisper takes minutes for the work of seconds. `-mc 0` keeps it from reading its own earlier text, which is
 * how it falls into loops.
 */
export function decodeArgs(call: DecodeCall, sideBySide: number, contextArgs = ['-mc', '0']): string[] {
  const { threads, beam, extraArgs } = call.tuning
  return [
    ...['-m', call.modelPath, '-oj', '-l', call.language],
    ...['-t', String(Math.max(1, Math.floor(threads / sideBySide)))],
    ...['-bo', String(beam), '-bs', String(beam)],
    ...contextArgs,
    ...extraArgs,
    ...(call.noTimestamps ? ['-nt'] : []),
  ]
}
