import { Worker } from 'node:worker_threads'
import { workerPath } from '@node/processes/worker'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import { CALLS_WAITING, type Call, type FromThread, START } from './protocol'
import type { Operations, ThreadEvents } from './windows-desktop.worker'

const QUIT_TIMEOUT_MS = 500
const ENDED = 'The thread of the Windows desktop has ended'

/**
 * Calls operations in the thread that owns the message loop, and passes its events on. The first call starts it. A child
 * process would contain a crash, but asleep in the message loop it could not read what we send.
 */
export class DesktopThread extends Emitter<ThreadEvents> {
  readonly #calls = new Map<number, { resolve(value: never): void; reject(error: unknown): void }>()
  readonly #quit = () => this.dispose()
  #lastId = 0
  #hasEnded = false
  #worker: Worker | null = null
  #ready: Promise<void> | null = null
  /** The thread sleeps until its window gets a message. */
  #wake: (() => void) | null = null

  start(): Promise<void> {
    this.#ready ??= this.#open()
    return this.#ready
  }

  async call<Name extends keyof Operations>(
    name: Name,
    ...args: Parameters<Operations[Name]>
  ): Promise<ReturnType<Operations[Name]>> {
    if (!this.#hasEnded) await this.start()
    if (!this.#wake) throw new Error(ENDED)
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { resolve, reject })
      this.#post({ id, name, args })
    })
  }

  /** For what nobody waits for. After the thread has ended there is nothing left to tell. */
  tell<Name extends keyof Operations>(name: Name, ...args: Parameters<Operations[Name]>): void {
    this.call(name, ...args).catch((error) => {
      if (!this.#hasEnded) console.warn('[Desktop] Windows did not follow a request:', errorMessage(error))
    })
  }

  /** Returns once the tray icon is gone: Windows would keep it until the mouse moves over it. */
  dispose(): void {
    this.#hasEnded = true
    process.off('exit', this.#quit)
    if (!this.#wake) return
    const hasEnded = new Int32Array(new SharedArrayBuffer(4))
    this.#post({ id: 0, name: 'quit', args: [hasEnded] })
    this.#wake = null
    Atomics.wait(hasEnded, 0, 0, QUIT_TIMEOUT_MS)
  }

  async #open(): Promise<void> {
    const worker = new Worker(workerPath('windows-desktop'))
    this.#worker = worker
    worker.unref()
    worker.once('exit', () => this.#end())
    const opened = new Promise<number>((resolve, reject) => {
      worker.on('message', (message: FromThread) => {
        if ('window' in message) resolve(message.window)
        else this.#receive(message)
      })
      worker.once('error', reject).once('exit', () => reject(new Error(ENDED)))
    })
    const [window, { default: koffi }] = await Promise.all([opened, import('koffi')])
    const postMessage = koffi
      .load('user32.dll')
      .func('int PostMessageW(intptr window, uint32 message, uintptr, intptr)')
    this.#wake = () => postMessage(window, CALLS_WAITING, 0, 0)
    // Node.js waits for its threads when it exits, and from now on this one sleeps.
    process.once('exit', this.#quit)
    worker.postMessage(START)
  }

  #end(): void {
    this.#wake = null
    for (const { reject } of this.#calls.values()) reject(new Error(ENDED))
    this.#calls.clear()
  }

  #post(call: Call): void {
    this.#worker?.postMessage(call)
    this.#wake?.()
  }

  #receive(message: Exclude<FromThread, { window: number }>): void {
    if ('event' in message) {
      this.emit(message.event as keyof ThreadEvents, ...(message.args as never))
      return
    }
    const call = this.#calls.get(message.id)
    this.#calls.delete(message.id)
    if ('error' in message) call?.reject(message.error)
    else call?.resolve(message.value as never)
  }
}
