/// <reference path="./msgpackr.d.ts" />
import { AppError } from '@shared/errors'
import type { PageTransport } from '@shared/page-transport'
import { Packr } from 'msgpackr/index-no-eval'
import {
  BRIDGE_PATH,
  type CallMessage,
  type MainMessage,
  NO_REPLY,
  PACK_OPTIONS,
  PAGE_HOST,
  PUSHES_RECEIVED,
} from './protocol'

const RECONNECT_DELAY_MS = 250
/** One confirmation for all pushes of a moment: until then the main process only keeps them a little longer. */
const CONFIRM_AFTER_MS = 100

export class SocketTransport implements PageTransport {
  readonly #packr = new Packr(PACK_OPTIONS)
  readonly #requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  readonly #files = new Map<string, object>()
  readonly #token: string
  readonly #documentId = crypto.randomUUID()
  #socket: WebSocket | null = null
  #unsent: Uint8Array<ArrayBuffer>[] = []
  #onPush: ((channel: string, args: unknown[]) => void) | undefined
  #lastId = NO_REPLY
  #receivedPushes = 0
  #confirmation: ReturnType<typeof setTimeout> | undefined

  constructor(
    token: string,
    readonly launchValues: unknown,
  ) {
    this.#token = token
    this.#connect()
  }

  request(channel: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.#write([++this.#lastId, channel, args])
      this.#requests.set(this.#lastId, { resolve, reject })
    })
  }

  send(channel: string, args: unknown[]): void {
    this.#write([NO_REPLY, channel, args])
  }

  receive(onPush: (channel: string, args: unknown[]) => void): void {
    this.#onPush = onPush
  }

  nameFile(file: object): string {
    const name = crypto.randomUUID()
    this.#files.set(name, file)
    return name
  }

  awaitFile(name: string): HTMLInputElement {
    const input = Object.assign(document.createElement('input'), { type: 'file' })
    this.#files.set(name, input)
    return input
  }

  takeFile(name: string): object | undefined {
    const file = this.#files.get(name)
    this.#files.delete(name)
    return file instanceof HTMLInputElement ? file.files?.[0] : file
  }

  #connect(): void {
    const state = `document=${this.#documentId}&received=${this.#receivedPushes}`
    const socket = new WebSocket(`ws://${PAGE_HOST}${BRIDGE_PATH}?${state}`, this.#token)
    socket.binaryType = 'arraybuffer'
    socket.onmessage = ({ data }) => this.#read(this.#packr.unpack(new Uint8Array(data)) as MainMessage)
    socket.onopen = () => {
      this.#socket = socket
      for (const message of this.#unsent.splice(0)) socket.send(message)
    }
    // The browser cuts its connections when the computer goes to sleep.
    socket.onclose = () => {
      if (this.#socket) this.#failRequests()
      this.#socket = null
      setTimeout(() => this.#connect(), RECONNECT_DELAY_MS)
    }
  }

  #failRequests(): void {
    const error = new AppError('DISCONNECTED', 'The connection to the main process broke before the reply came')
    for (const { reject } of this.#requests.values()) reject(error)
    this.#requests.clear()
  }

  #write(call: CallMessage): void {
    const message = this.#packr.pack(call)
    if (this.#socket) this.#socket.send(message)
    else this.#unsent.push(message)
  }

  #confirmSoon(): void {
    this.#confirmation ??= setTimeout(() => {
      this.#confirmation = undefined
      this.send(PUSHES_RECEIVED, [this.#receivedPushes])
    }, CONFIRM_AFTER_MS)
  }

  #read(message: MainMessage): void {
    if (message[0] === 'push') {
      this.#receivedPushes++
      this.#confirmSoon()
      this.#onPush?.(message[1], message[2])
      return
    }
    const request = this.#requests.get(message[1])
    this.#requests.delete(message[1])
    if (message[0] === 'reply') {
      request?.resolve(message[2])
    } else {
      const { code, message: text } = message[2]
      request?.reject(code ? new AppError(code, text) : new Error(text))
    }
  }
}
