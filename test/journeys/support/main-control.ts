import type { ChildProcess } from 'node:child_process'
import type { Call, Push } from '@bridge/operations'
import { errorMessage } from '@shared/errors'
import type { Order, Report } from './control-messages'
import type { Load } from './load-meter'

/** Plays, inside the real main process, the features that are still to come. */
export class MainControl {
  readonly started: Promise<void>
  readonly #main: ChildProcess
  readonly #standIns = new Map<string, (...args: never[]) => unknown>()
  readonly #awaitingDone: (() => void)[] = []
  #load: Load | undefined

  constructor(main: ChildProcess) {
    this.#main = main
    this.started = new Promise((resolve) => {
      main.on('message', (report: Report) => {
        if (report.type === 'started') resolve()
        else if (report.type === 'done') this.#awaitingDone.shift()?.()
        else if (report.type === 'load') this.#load = report.load
        else void this.#answer(report)
      })
    })
  }

  /** Pushes to every application page. */
  push<Payload extends unknown[]>(push: Push<Payload>, ...payload: NoInfer<Payload>): Promise<void> {
    return this.#order({ type: 'push', channel: push.channel, payload })
  }

  /** Serves a call with a function of the test. */
  standIn<Signature extends (...args: never[]) => unknown>(
    call: Call<Signature>,
    answer: (...args: Parameters<Signature>) => ReturnType<Signature> | Promise<ReturnType<Signature>>,
  ): Promise<void> {
    this.#standIns.set(call.channel, answer)
    return this.#order({ type: 'stand-in', channel: call.channel })
  }

  /** Opens a further window on the pages, at a route such as `/transcripts`. */
  openWindow(route: string): Promise<void> {
    return this.#order({ type: 'open-window', hash: route })
  }

  openNotesPanel(): Promise<void> {
    return this.#order({ type: 'open-notes-panel' })
  }

  /** From now on the main process takes this computer for one with Windows. */
  playWindows(): Promise<void> {
    return this.#order({ type: 'play-windows' })
  }

  startLoadMeter(): Promise<void> {
    return this.#order({ type: 'start-load-meter' })
  }

  async stopLoadMeter(): Promise<Load> {
    await this.#order({ type: 'stop-load-meter' })
    if (!this.#load) throw new Error('The load meter was not running')
    return this.#load
  }

  /** Needs `NODE_OPTIONS: '--expose-gc'`. */
  collectGarbage(): Promise<void> {
    return this.#order({ type: 'collect-garbage' })
  }

  async #answer({ callId, channel, args }: Extract<Report, { type: 'call' }>): Promise<void> {
    try {
      void this.#order({ type: 'answer', callId, value: await this.#standIns.get(channel)?.(...(args as never[])) })
    } catch (error) {
      void this.#order({ type: 'answer', callId, error: errorMessage(error) })
    }
  }

  async #order(order: Order): Promise<void> {
    await this.started
    if (!this.#main.connected) return
    await new Promise<void>((resolve) => {
      this.#awaitingDone.push(resolve)
      this.#main.send(order)
    })
  }
}
