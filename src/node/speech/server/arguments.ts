import { buildDtwFlags } from '../words/dtw'

/** The server's own 30 ms clip first words. */
const WARM_VAD_SPEECH_PAD_MS = 300

interface WarmServerSpawnInput {
  modelPath: string
  host: string
  port: number
  requestPath: string
  fastGreedyDecode: boolean
  vadModelPath: string | null
  dtwPreset: string | null
  /** Without it the server takes up to four. */
  threadCount?: number
}

/** Never with a prompt, and `-mc 0` keeps whisper from making its own: earlier text feeds repetition loops. */
export function buildWarmServerSpawnArgs(input: WarmServerSpawnInput): string[] {
  const { modelPath, host, port, requestPath, vadModelPath, threadCount } = input
  const args = ['-m', modelPath, '--host', host, '--port', String(port), '-mc', '0']
  if (input.fastGreedyDecode) args.push('-bo', '1', '-bs', '1')
  if (vadModelPath) args.push('--vad', '--vad-model', vadModelPath, '--vad-speech-pad-ms', `${WARM_VAD_SPEECH_PAD_MS}`)
  args.push(...buildDtwFlags(input.dtwPreset))
  if (threadCount) args.push('-t', String(threadCount))
  args.push('--request-path', requestPath)
  return args
}

export function buildInferenceFormFields(language: string): [name: string, value: string][] {
  return [
    ['response_format', 'verbose_json'],
    ['temperature', '0'],
    ['language', language],
    ['no_language_probabilities', 'true'],
    ['token_timestamps', 'true'],
  ]
}
