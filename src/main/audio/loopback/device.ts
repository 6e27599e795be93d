/** The browser lists no monitor of an output as a microphone, but it lists a source that copies one. */

import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { ownProcessIds } from '@main/shell'
import { createLogger } from '@node/log'
import { LOOPBACK_LABEL } from '@shared/audio/loopback'
import { errorCode, errorMessage } from '@shared/errors'
import { PACTL_TIMEOUT_MS, type SoundServer } from './sound-server'

const log = createLogger('SystemAudio')

const NAME_PREFIX = 'quorvel_loopback_'

/**
 * A module stays in the server when its client dies. So a shell of its own adds the device, and removes it when its
 * input closes, which also happens when we are killed. It prints the module's index, then the server's events.
 * It removes by name: after a restart of the server the index would be somebody else's.
 */
const KEEPER_SCRIPT = `
trap '' HUP INT TERM PIPE
name=$1; shift
pactl load-module module-remap-source "source_name=$name" "$@" || exit 1
pactl subscribe &
read -r _
kill -9 $!
for module in $(pactl list short modules | grep -F "source_name=$name " | cut -f1); do pactl unload-module "$module"; done`

let deviceCount = 0

/** An input device that carries what the default output plays, also after another output became the default. */
export class LoopbackDevice {
  /** Unique, so that a page never opens the device of another instance, or one that is being removed. */
  readonly label: string
  /** Resolves when the device is there. */
  readonly added: Promise<void>
  readonly #name: string
  /** Our own streams that were opened on this device, by their index. */
  readonly #listeners = new Set<string>()
  readonly #keeper: ChildProcessWithoutNullStreams
  readonly #ended: Promise<unknown>
  #following = Promise.resolve()

  constructor(
    private readonly server: SoundServer,
    sink: string,
  ) {
    const id = `${process.pid}_${++deviceCount}`
    this.label = `${LOOPBACK_LABEL} ${id}`
    this.#name = NAME_PREFIX + id
    const options = [`master=${sink}.monitor`, `source_properties='device.description="${this.label}"'`]
    // Not through `runProgram`, which would end it together with us.
    const args = ['-c', KEEPER_SCRIPT, 'quorvel-loopback', this.#name, ...options]
    this.#keeper = spawn('/bin/sh', args, { env: server.env, detached: true })
    this.#keeper.stdin.on('error', () => {})
    this.#ended = new Promise((resolve) => this.#keeper.on('close', resolve).on('error', resolve))
    this.added = this.#watchKeeper()
  }

  async remove(): Promise<void> {
    this.#keeper.stdin.end()
    await this.#ended
  }

  #watchKeeper(): Promise<void> {
    return new Promise((resolve, reject) => {
      let module: string | undefined
      let complaint = ''
      this.#keeper.stderr.on('data', (text) => {
        complaint = String(text).trim()
      })
      createInterface({ input: this.#keeper.stdout }).on('line', (line) => {
        if (module === undefined) resolve()
        module ??= line
        if (/'change' on server|'remove' on sink /.test(line)) this.#followDefaultOutput(module)
        if (/'change' on server/.test(line)) this.#keepListeners()
        const [, event, stream = ''] = /'(new|remove)' on source-output #(\d+)/.exec(line) ?? []
        if (event === 'new') this.#noteListener(stream)
        if (event === 'remove') this.#listeners.delete(stream)
      })
      void this.#ended.then(() => reject(new Error(`The loopback device could not be added: ${complaint}`)))
      setTimeout(() => reject(new Error('The sound server does not answer')), PACTL_TIMEOUT_MS).unref()
    })
  }

  #followDefaultOutput(module: string): void {
    const move = async () => {
      const [{ sink }, streams] = await Promise.all([this.server.readDefaults(), this.server.list('source-outputs')])
      const copying = streams.find(({ field }) => field('Owner Module') === module)
      if (copying) await this.server.pactl('move-source-output', copying.index, `${sink}.monitor`)
    }
    this.#afterOthers(move)
  }

  /**
   * Without a microphone, this device is the default input. The server then moves its streams to the first microphone
   * that is plugged in, and what the others say would be lost until the page notices. No other program is asked first:
   * until the streams are back, nobody is heard.
   */
  #keepListeners(): void {
    for (const index of this.#listeners) {
      this.server
        .pactl('move-source-output', index, this.#name)
        .catch((error) => log.warn('A stream of the loopback could not be kept:', errorMessage(error)))
    }
  }

  /**
   * A microphone that is unplugged leaves its streams here too. They began elsewhere. And without one, a call in another
   * program begins here, though what it wants is the next microphone.
   */
  #noteListener(index: string): void {
    this.#afterOthers(async () => {
      const [sources, streams] = await Promise.all([this.server.list('sources'), this.server.list('source-outputs')])
      const here = sources.find(({ field }) => field('Name') === this.#name)?.index
      const field = streams.find((stream) => stream.index === index)?.field
      if (!here || field?.('Source') !== here) return
      if ((await ownProcessIds()).has(Number(field('application.process.id')))) this.#listeners.add(index)
    })
  }

  #afterOthers(move: () => Promise<void>): void {
    this.#following = this.#following
      .then(move)
      .catch((error) => log.warn('The streams of the loopback could not be moved:', errorMessage(error)))
  }
}

/** For the devices of a run whose shell was killed together with it. */
export async function removeAbandonedDevices(server: SoundServer): Promise<void> {
  const modules = await server.pactl('list', 'short', 'modules')
  const ours = new RegExp(`^(\\d+)\\t.*source_name=${NAME_PREFIX}(\\d+)_`, 'gm')
  for (const [, module = '', pid] of modules.matchAll(ours)) {
    if (isRunning(Number(pid))) continue
    await server.pactl('unload-module', module).catch((error) => log.warn(errorMessage(error)))
  }
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return errorCode(error) === 'EPERM'
  }
}
