import type { Readable, Writable } from 'node:stream'
import { Emitter } from '@shared/events'
import type { ProtocolEvents, TargetInfo } from './protocol'

interface SessionEvents extends ProtocolEvents {
  /** A page has appeared and is paused until we resume it. */
  attached: [page: DevToolsSession, target: TargetInfo]
  /** The page, or the whole browser, is gone. */
  detached: []
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

/** The connection to the browser itself, or to one of its pages. Commands are written at once and in order. */
export class DevToolsSession extends Emitter<SessionEvents> {
  readonly #write: (method: string, params: object) => number
  readonly #waiting = new Map<number, { method: string; resolve(result: unknown): void; reject(error: Error): void }>()
  #isDetached = false

  constructor(write: (method: string, params: object) => number) {
    super()
    this.#write = write
  }

  get isDetached(): boolean {
    return this.#isDetached
  }

  send<Result = void>(method: string, params: object = {}): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (this.#isDetached) reject(new Error(`${method}: the page or its browser is gone`))
      else this.#waiting.set(this.#write(method, params), { method, resolve, reject })
    })
  }

  /** For a command that fails only when what it was meant for has just gone. */
  post(method: string, params: object = {}): void {
    if (!this.#isDetached) this.#write(method, params)
  }

  receive({ id, method, params, result, error }: Message): void {
    if (id === undefined) {
      // A page whose process has died never replies to its pending commands.
      if (method === 'Inspector.targetCrashed') this.#failWaiting()
      this.emit(method as keyof ProtocolEvents, params as never)
      return
    }
    const command = this.#waiting.get(id)
    this.#waiting.delete(id)
    if (error) command?.reject(new Error(`${command.method}: ${error.message}`))
    else command?.resolve(result)
  }

  detach(): void {
    if (this.#isDetached) return
    this.#isDetached = true
    this.#failWaiting()
    this.emit('detached')
  }

  #failWaiting(): void {
    for (const { method, reject } of this.#waiting.values()) {
      reject(new Error(`${method}: the page or its browser is gone`))
    }
    this.#waiting.clear()
  }
}

/** Exchanges JSON messages that end in a zero byte, and returns the session of the browser itself. */
export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevToolsSession {
  let lastId = 0
  const createSession = (sessionId?: string) =>
    new DevToolsSession((method, params) => {
      toBrowser.write(`${JSON.stringify({ id: ++lastId, method, params, sessionId })}\0`)
      return lastId
    })
  const browser = createSession()
  const pages = new Map<string, DevToolsSession>()

  readMessages(fromBrowser, (message) => {
    const { sessionId, targetInfo } = (message.params ?? {}) as { sessionId: string; targetInfo: TargetInfo }
    if (message.method === 'Target.attachedToTarget') {
      const page = createSession(sessionId)
      pages.set(sessionId, page)
      browser.emit('attached', page, targetInfo)
    } else if (message.method === 'Target.detachedFromTarget') {
      pages.get(sessionId)?.detach()
      pages.delete(sessionId)
    } else {
      const session = message.sessionId ? pages.get(message.sessionId) : browser
      session?.receive(message)
    }
  })
  // A broken pipe means that the browser is gone, which `close` tells.
  for (const pipe of [toBrowser, fromBrowser]) pipe.on('error', () => {})
  fromBrowser.once('close', () => browser.detach())
  browser.once('detached', () => {
    for (const page of pages.values()) page.detach()
  })
  return browser
}

function readMessages(pipe: Readable, onMessage: (message: Message) => void): void {
  let begun = ''
  pipe.setEncoding('utf8').on('data', (chunk: string) => {
    const pieces = chunk.split('\0')
    pieces[0] = begun + pieces[0]
    begun = pieces.pop() ?? ''
    for (const piece of pieces) onMessage(JSON.parse(piece))
  })
}
