/** PulseAudio, or PipeWire's layer for it. */

import { runProgram } from '@node/processes/run'
import { SECOND } from '@shared/time/durations'

/** A busy computer is slow to answer, and a recording that gave up would lack the computer's sound. */
export const PACTL_TIMEOUT_MS = 15 * SECOND

export class SoundServer {
  readonly env: NodeJS.ProcessEnv

  constructor(env = process.env) {
    // The output is parsed, so it must not be translated.
    this.env = { ...env, LC_ALL: 'C.UTF-8', LANGUAGE: '' }
  }

  /** Rejects without a server, and without the program. */
  async pactl(...args: string[]): Promise<string> {
    const { exitCode, stdout, stderr } = await runProgram('pactl', args, { timeoutMs: PACTL_TIMEOUT_MS, env: this.env })
    if (exitCode !== 0) throw new Error(`pactl ${args[0]}: ${stderr.trim()}`)
    return stdout
  }

  async readDefaults(): Promise<{ sink: string; source: string }> {
    const info = await this.pactl('info')
    return { sink: readField(info, 'Default Sink'), source: readField(info, 'Default Source') }
  }

  /** The index of each object of a kind, with a reader of its fields and properties. */
  async list(kind: 'sources' | 'sinks' | 'source-outputs') {
    const entries = (await this.pactl('list', kind)).split(/^[\w ]+ #(?=\d+$)/m).slice(1)
    return entries.map((text) => ({
      index: String(Number.parseInt(text, 10)),
      field: (name: string) => readField(text, name),
    }))
  }

  async readDefaultDeviceNames(): Promise<{ input: string | null; output: string | null }> {
    // One after another: a recording that starts adds its loopback device meanwhile, and the server serves one at a time.
    const defaults = await this.readDefaults()
    const sources = await this.list('sources')
    const sinks = await this.list('sinks')
    const describe = (devices: typeof sources, name: string) =>
      devices.find(({ field }) => field('Name') === name)?.field('Description') || null
    return { input: describe(sources, defaults.source), output: describe(sinks, defaults.sink) }
  }
}

function readField(text: string, name: string): string {
  const [, value, quoted] = new RegExp(`^\\s*${name}(?:: (.*)| = "(.*)")$`, 'm').exec(text) ?? []
  return value ?? quoted ?? ''
}
