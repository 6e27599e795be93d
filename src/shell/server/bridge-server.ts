import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { NO_HANDLER } from '@shared/page-transport'
import type { Packr } from 'msgpackr'
import type { WebSocket, WebSocketServer } from 'ws'
import type { ShellPage } from '../api'
import {
  type CallMessage,
  LARGEST_MESSAGE_BYTES,
  type MainMessage,
  MESSAGES_RECEIVED,
  NO_REPLY,
  PACK_OPTIONS,
  PAGE_ORIGIN,
} from '../injected/protocol'
import { createSecret } from './page-server'

type Handler = (caller: ShellPage, ...args: unknown[]) => unknown

/** The main process's end of every page's connection. */
export class BridgeServer {
  readonly #handlers = new Map<string, Handler>()
  readonly #connections = new Map<string, BridgeConnection>()
  #loaded: { packr: Packr; sockets: WebSocketServer } | undefined

  /** The two packages are loaded while the browser starts, not before. */
  async load(): Promise<void> {
    const [{ Packr }, { WebSocketServer }] = await Promise.all([import('msgpackr'), import('ws')])
    const sockets = new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: LARGEST_MESSAGE_BYTES })
    this.#loaded = { packr: new Packr(PACK_OPTIONS), sockets }
  }

  get packr(): Packr {
    if (!this.#loaded) throw new Error('The shell has not started')
    return this.#loaded.packr
  }

  handle(channel: string, handler: Handler): Unsubscribe {
    if (this.#handlers.has(channel)) throw new Error(`${channel} is served already`)
    this.#handlers.set(channel, handler)
    return () => void this.#handlers.delete(channel)
  }

  openConnection(page: ShellPage): BridgeConnection {
    const connection = new BridgeConnection(this.packr, (channel, args) => {
      const handler = this.#handlers.get(channel)
      if (!handler) throw new AppError(NO_HANDLER, `Nothing serves ${channel}`)
      return handler(page, ...args)
    })
    this.#connections.set(connection.token, connection)
    page.once('destroyed', () => {
      this.#connections.delete(connection.token)
      connection.disconnect()
    })
    return connection
  }

  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const connection = this.#connections.get(request.headers['sec-websocket-protocol'] ?? '')
    if (!connection) return void socket.destroy()
    const { searchParams } = new URL(request.url ?? '', PAGE_ORIGIN)
    const documentId = searchParams.get('document') ?? ''
    const receivedMessages = Number(searchParams.get('received'))
    this.#loaded?.sockets.handleUpgrade(request, socket, head, (webSocket) =>
      connection.connect(webSocket, documentId, receivedMessages),
    )
  }
}

interface HeldMessage {
  message: Buffer
  /** Of a reply. A push is for whichever document connects next. */
  documentId?: string
}

/**
 * The connection of one window. Each document in it connects anew, and knows the token from its script. So does a
 * document whose connection the browser has cut: it then gets the pushes and replies that were lost, and repeats the
 * requests that never arrived.
 */
export class BridgeConnection {
  readonly token = createSecret()
  #socket: WebSocket | null = null
  /** For a document that runs and is not connected; null when there is no such document. */
  #held: HeldMessage[] | null = null
  #documentId = ''
  #lastRequestId = NO_REPLY
  #receivedMessages = 0
  /** Sent to the document after those: for a moment a connection that the browser has cut still looks open here. */
  #unconfirmed: Buffer[] = []

  constructor(
    private readonly packr: Packr,
    private readonly call: (channel: string, args: unknown[]) => unknown,
  ) {}

  connect(socket: WebSocket, documentId: string, receivedMessages: number): void {
    this.#socket?.terminate()
    this.#socket = socket
    socket.on('message', (data: Buffer) => this.#receive(socket, documentId, data))
    socket.on('error', (error) => console.warn('[Shell] the connection of a page broke:', error.message))
    socket.on('close', () => {
      if (this.#socket === socket) this.#socket = null
    })
    if (documentId !== this.#documentId) {
      this.#documentId = documentId
      this.#lastRequestId = NO_REPLY
      this.#receivedMessages = 0
      this.#unconfirmed = []
    }
    this.#confirm(receivedMessages)
    const held = this.#held?.splice(0).filter((each) => (each.documentId ?? documentId) === documentId) ?? []
    this.#unconfirmed.push(...held.map(({ message }) => message))
    socket.send(this.#pack(['connected', this.#lastRequestId]))
    for (const message of this.#unconfirmed) socket.send(message)
  }

  /** A document of ours has taken the window. */
  expectDocument(): void {
    this.#held = []
  }

  /** The window has no document of ours any more. */
  disconnect(): void {
    this.#socket?.terminate()
    this.#socket = null
    this.#held = null
    this.#unconfirmed = []
  }

  push(channel: string, args: unknown[]): boolean {
    return this.#deliver({ message: this.#pack(['push', channel, args]) })
  }

  #deliver(held: HeldMessage): boolean {
    const socket = this.#socket
    if (socket && socket.readyState === socket.OPEN) {
      this.#unconfirmed.push(held.message)
      socket.send(held.message)
    } else if (this.#held) this.#held.push(held)
    else return false
    return true
  }

  /** A confirmation that was still under way when the connection broke comes again, after a newer one. */
  #confirm(receivedMessages: number): void {
    if (receivedMessages <= this.#receivedMessages) return
    this.#unconfirmed.splice(0, receivedMessages - this.#receivedMessages)
    this.#receivedMessages = receivedMessages
  }

  #receive(socket: WebSocket, documentId: string, data: Buffer): void {
    const call = this.#unpack(data)
    if (!call) return void socket.terminate()
    const [id, channel, args] = call
    if (channel === MESSAGES_RECEIVED) {
      if (socket === this.#socket) this.#confirm(Number(args[0]))
      return
    }
    if (id !== NO_REPLY && documentId === this.#documentId) {
      // What a connection that was cut still brings in, the document has repeated on the next one.
      if (this.#socket && this.#socket !== socket) return
      this.#lastRequestId = id
    }
    void this.#answer(documentId, call)
  }

  async #answer(documentId: string, [id, channel, args]: CallMessage): Promise<void> {
    try {
      const value = await this.call(channel, args)
      if (id !== NO_REPLY) this.#reply(documentId, ['reply', id, value])
    } catch (error) {
      const code = errorCode(error)
      if (code !== NO_HANDLER) console.error(`[Bridge] ${channel} failed:`, error)
      if (id !== NO_REPLY) this.#reply(documentId, ['error', id, { message: errorMessage(error), code }])
    }
  }

  /** Goes to the document that asked, never to the one that came after it. */
  #reply(documentId: string, message: MainMessage): void {
    const packed = this.#pack(message)
    if (documentId === this.#documentId) this.#deliver({ message: packed, documentId })
  }

  #pack(message: MainMessage): Buffer {
    return this.packr.pack(message)
  }

  #unpack(data: Buffer): CallMessage | null {
    try {
      const [id, channel, args] = this.packr.unpack(data)
      return typeof id === 'number' && typeof channel === 'string' && Array.isArray(args) ? [id, channel, args] : null
    } catch {
      return null
    }
  }
}
