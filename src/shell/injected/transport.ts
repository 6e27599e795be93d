/// <reference path="./msgpackr.d.ts" />
import { AppError } from '@shared/errors'
import type { PageTransport } from '@shared/page-transport'
import { Packr } from 'msgpackr/index-no-eval'
import {
  BRIDGE_PATH,
  type CallMessage,
  LARGEST_MESSAGE_BYTES,
  type MainMessage,
  MESSAGES_RECEIVED,
  NO_REPLY,
  PACK_OPTIONS,
  PAGE_HOST,
} from './protocol'

/**
 * A closed connection is followed by a new attempt after this pause, with no limit on the number
 * of attempts.
 */
const RECONNECT_DELAY_MS = 250
/** One confirmation for all messages of a moment: until then the main process only keeps them a little longer. */
const CONFIRM_AFTER_MS = 100

interface OutgoingMessage {
  id: number
  bytes: Uint8Array<ArrayBuffer>
}

interface OpenRequest extends OutgoingMessage {
  resolve(value: unknown): void
  reject(error: Error): void
}

/** A request outlives the connection that it was made on. */
export class SocketTransport implements PageTransport {
  readonly #packr = new Packr(PACK_OPTIONS)
  readonly #requests = new Map<number, OpenRequest>()
  readonly #files = new Map<string, object>()
  readonly #token: string
  readonly #documentId = crypto.randomUUID()
  #socket: WebSocket | null = null
  /** What waits for a connection. A request that was sent on the last one may have arrived. */
  #unsent: OutgoingMessage[] = []
  #onPush: ((channel: string, args: unknown[]) => void) | undefined
  /**
   * Ids count up from the value that marks a call without a reply, so no request carries it. A
   * reconnect compares ids by size, so they must keep rising.
   */
  #lastId = NO_REPLY
  /**
   * Counts pushes and replies over the life of the document, not per connection. It goes into the
   * address of every connect, so a reset would misstate what has arrived.
   */
  #receivedMessages = 0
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
      // Writing comes first: when it throws for an oversized call, the promise rejects and no
      // entry is left to be sent again.
      const message = this.#write([++this.#lastId, channel, args])
      this.#requests.set(message.id, { ...message, resolve, reject })
    })
  }

  send(channel: string, args: unknown[]): void {
    // Nothing is kept for a repeat once this is on a socket, and an oversized call throws straight
    // at the caller.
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
    // A name works once: a second take gives undefined, as does an input that holds no file yet.
    this.#files.delete(name)
    return file instanceof HTMLInputElement ? file.files?.[0] : file
  }

  #connect(): void {
    const state = `document=${this.#documentId}&received=${this.#receivedMessages}`
    const socket = new WebSocket(`ws://${PAGE_HOST}${BRIDGE_PATH}?${state}`, this.#token)
    socket.binaryType = 'arraybuffer'
    socket.onmessage = ({ data }) => {
      const message = this.#packr.unpack(new Uint8Array(data)) as MainMessage
      if (message[0] === 'connected') this.#beginSending(socket, message[1])
      else this.#read(message)
    }
    // The browser cuts its connections when the computer goes to sleep.
    socket.onclose = () => {
      // Only a connection that got as far as sending replaces the queue, which is empty by then.
      // One that closed earlier leaves it alone, so plain sends in it survive.
      if (this.#socket) this.#unsent = [...this.#requests.values()]
      this.#socket = null
      setTimeout(() => this.#connect(), RECONNECT_DELAY_MS)
    }
  }

  #beginSending(socket: WebSocket, lastArrivedId: number): void {
    this.#socket = socket
    // With requests 4, 5 and 6 queued and 5 as the last arrived, just 6 goes out; 4 and 5 stay in
    // the map for their replies.
    for (const { id, bytes } of this.#unsent.splice(0)) {
      if (id === NO_REPLY || id > lastArrivedId) socket.send(bytes)
    }
  }

  #write(call: CallMessage): OutgoingMessage {
    const message = { id: call[0], bytes: this.#packr.pack(call) }
    // The main process would cut the connection each time that it came.
    if (message.bytes.length > LARGEST_MESSAGE_BYTES) throw new AppError('TOO_LARGE', `${call[1]} got too much data`)
    // The field is set only after the greeting, so calls made while the socket is merely open
    // queue up behind the older ones.
    if (this.#socket) this.#socket.send(message.bytes)
    else this.#unsent.push(message)
    return message
  }

  #confirmSoon(): void {
    this.#confirmation ??= setTimeout(() => {
      this.#confirmation = undefined
      // The count is read when the timer fires, so five messages within 100 ms give one
      // confirmation that covers all five.
      this.send(MESSAGES_RECEIVED, [this.#receivedMessages])
    }, CONFIRM_AFTER_MS)
  }

  #read(message: Exclude<MainMessage, [kind: 'connected', ...unknown[]]>): void {
    this.#receivedMessages++
    this.#confirmSoon()
    if (message[0] === 'push') {
      this.#onPush?.(message[1], message[2])
      return
    }
    const request = this.#requests.get(message[1])
    // An answered request has to leave the map, or the next reconnect would queue it again.
    this.#requests.delete(message[1])
    if (message[0] === 'reply') {
      request?.resolve(message[2])
    } else {
      const { code, message: text } = message[2]
      request?.reject(code ? new AppError(code, text) : new Error(text))
    }
  }
}
