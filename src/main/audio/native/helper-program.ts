/** The program that captures what Windows plays: how it is started, and what it writes. */
import type { CaptureCandidate, HelperEvent } from '@bridge/namespaces/native-system-audio'
import { runSourceArgs } from '@node/processes/powershell'
import { isRecord, parseJson } from '@shared/json'

const MAX_TEXT_LENGTH = 500

export function helperArgs(candidate: CaptureCandidate, processId: number): string[] {
  if (candidate.kind === 'process-exclude') return ['--mode', 'process-exclude', '--pid', `${processId}`]
  const skip = candidate.skipIfConsole ? ['--skip-if-console'] : []
  return ['--mode', 'endpoint', '--role', candidate.role, ...skip]
}

/** For `powershell.exe`. */
export function helperCommandLine(sourcePath: string, args: string[]): string[] {
  return runSourceArgs(sourcePath, 'Quorvel.SystemAudioCapture', args, { apartment: 'MTA' })
}

/** Anything but an event is a complaint of PowerShell. */
export function parseHelperLine(text: string): HelperEvent | null {
  const line = text.trim()
  if (!line) return null
  const value = line.startsWith('{') ? parseJson(line) : null
  return (isRecord(value) && readEvent(value)) || { event: 'stderr', text: line.slice(0, MAX_TEXT_LENGTH) }
}

function readEvent({ event, ...fields }: Record<string, unknown>): HelperEvent | null {
  const { sampleRate, channels, endpointName, sameAsConsole, hr } = fields
  const text = (name: string, missing = '') => (typeof fields[name] === 'string' ? fields[name] : missing)
  const number = (name: string) => (typeof fields[name] === 'number' ? fields[name] : 0)
  if (event === 'level') return { event, rms: number('rms'), peak: number('peak'), frames: number('frames') }
  if (event === 'error') {
    const code = typeof hr === 'string' ? { hr } : {}
    return { event, stage: text('stage', 'unknown'), message: text('message'), ...code }
  }
  if (event !== 'started' || typeof sampleRate !== 'number' || typeof channels !== 'number') return null
  return {
    event,
    mode: text('mode'),
    sampleRate,
    channels,
    endpointName: typeof endpointName === 'string' ? endpointName : null,
    ...(typeof sameAsConsole === 'boolean' && { sameAsConsole }),
  }
}

/** Cuts a stream of bytes at the ends of frames. */
export class PcmFramer {
  #rest = Buffer.alloc(0)

  constructor(private readonly bytesPerFrame: number) {}

  /** All whole frames so far, or null without one. */
  push(chunk: Buffer): Buffer | null {
    const bytes = this.#rest.length > 0 ? Buffer.concat([this.#rest, chunk]) : chunk
    const end = bytes.length - (bytes.length % this.bytesPerFrame)
    // A copy, so that it does not keep the whole chunk.
    this.#rest = Buffer.from(bytes.subarray(end))
    return end > 0 ? bytes.subarray(0, end) : null
  }
}
