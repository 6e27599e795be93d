import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Emitter } from '@shared/events'
import type { PageCommand, PageSetup } from '../injected/protocol'
import { createSecret } from '../server/page-server'

/** Puts together what runs in a page before its own code, and the commands for it. */
export class PageScript extends Emitter<{ changed: [] }> {
  readonly #commandEvent = createSecret()
  #shellSource = ''
  #bridgeSource = ''
  #launchValues: unknown

  async load(applicationFolder: string): Promise<void> {
    const read = (name: string) => readFile(join(applicationFolder, 'preload', name), 'utf8')
    ;[this.#shellSource, this.#bridgeSource] = await Promise.all([read('shell.js'), read('bridge.js')])
  }

  setLaunchValues(values: unknown): void {
    this.#launchValues = values
    this.emit('changed')
  }

  /** The bridge script sees the transport and nothing else of ours. */
  sourceFor({ isOwn, token }: { isOwn: boolean; token?: string }): string {
    const setup: PageSetup = {
      commandEvent: this.#commandEvent,
      isMac: process.platform === 'darwin',
      isOwn,
      bridge: token ? { token, launchValues: this.#launchValues } : undefined,
    }
    const installBridge = `function (transport) {\n${token ? this.#bridgeSource : ''}\n}`
    return `(function (setup, installBridge) {\n${this.#shellSource}\n})(${JSON.stringify(setup)}, ${installBridge})`
  }

  /** An expression whose value is the script's result. */
  expressionFor(command: PageCommand): string {
    const event = `new CustomEvent('${this.#commandEvent}', { detail })`
    return `(detail => (dispatchEvent(${event}), detail.answer))(${JSON.stringify({ command })})`
  }
}
