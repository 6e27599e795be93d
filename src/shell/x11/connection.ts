/// <reference path="./x11.d.ts" />
import type { EventEmitter } from 'node:events'
import { Emitter } from '@shared/events'
import { SECOND } from '@shared/time/durations'

/** The computer may still be busy with the log-in. Without a server the connection is refused at once. */
const CONNECT_TIMEOUT_MS = 20 * SECOND
const LONGEST_PROPERTY_WORDS = 65_536

/** Which fields are present depends on `name`, such as `KeyPress` or `PropertyNotify`. */
export interface X11Event {
  name?: string
  wid?: number
  /** Of a `ShapeNotify`. */
  window?: number
  atom?: number
  keycode?: number
  /** The modifiers and mouse buttons that were down. */
  buttons?: number
  time?: number
  overrideRedirect?: boolean | number
}

/** The extension `shape`, which cuts a window to a form. */
export interface ShapeExtension {
  Rectangles(operation: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void
  /** From then on `ShapeNotify` tells of every change of the window's form. */
  SelectInput(window: number, isOn: number): void
}

export const SHAPE = { set: 0, bounding: 0, input: 2 }

type Client = EventEmitter & {
  atoms: Record<string, number>
  screenNum: string | number
  stream?: { destroy(): void }
  seq_num: number
  replies: Record<number, unknown>
  pack_stream: { put(bytes: Buffer): void; submit(hasReply: boolean): void }
  AllocID(): number
  require(name: string, onReady: (error: Error | null, extension: unknown) => void): void
  terminate(): void
}

interface Setup {
  screen: { root: number }[]
  min_keycode: number
  max_keycode: number
}

/** Null where no X server answers. The package is loaded only now, since most of a start does not need it. */
export async function connectX11(display: string | undefined): Promise<X11Connection | null> {
  if (!display) return null
  const { default: x11 } = await import('x11')
  return new Promise<X11Connection | null>((resolve) => {
    const client = x11.createClient({ display, shm: false, disableBigRequests: true }, (error, setup) => {
      clearTimeout(timer)
      resolve(error ? null : new X11Connection(client, setup as Setup))
    }) as Client
    const timer = setTimeout(() => {
      client.stream?.destroy()
      resolve(null)
    }, CONNECT_TIMEOUT_MS)
    // A request's own error reaches its caller; any other one is about a window that has just gone.
    client.on('error', () => resolve(null))
  }).catch(() => null)
}

/** A connection to an X server. Requests are carried out in the order they are made. */
export class X11Connection extends Emitter<{ event: [event: X11Event] }> {
  readonly root: number
  readonly minKeycode: number
  readonly maxKeycode: number
  readonly #client: Client
  readonly #atoms = new Map<string, Promise<number>>()
  readonly #waiting = new Set<(error: Error) => void>()
  #isClosed = false

  constructor(client: Client, setup: Setup) {
    super()
    this.#client = client
    this.root = (setup.screen[Number(client.screenNum)] ?? setup.screen[0])?.root ?? 0
    this.minKeycode = setup.min_keycode
    this.maxKeycode = setup.max_keycode
    // The package shares one table of atoms among all connections, though each server numbers them its own way.
    client.atoms = {}
    client.on('event', (event: X11Event) => this.emit('event', event))
    client.on('end', () => this.close())
  }

  /** Any core request by its name. One without a reply resolves once the server has accepted it. */
  request<Reply = void>(name: string, ...args: unknown[]): Promise<Reply> {
    return this.#ask((onReply) => Reflect.get(this.#client, name).call(this.#client, ...args, onReply))
  }

  /** A request whose outcome does not matter. */
  send(name: string, ...args: unknown[]): void {
    if (!this.#isClosed) Reflect.get(this.#client, name).call(this.#client, ...args)
  }

  /** The requests of an extension, such as `render`. Rejects where the server has none of that name. */
  extension<Requests>(name: string): Promise<Requests> {
    return new Promise((resolve, reject) => {
      if (this.#isClosed) return reject(new Error('The X server is gone'))
      this.#client.require(name, (error, extension) => (error ? reject(error) : resolve(extension as Requests)))
    })
  }

  /** A request of an extension that the package has left out. Resolves with the reply behind its header. */
  requestUnknown(majorOpcode: number, minorOpcode: number, words: number[]): Promise<Buffer> {
    return this.#ask((onReply) => {
      const request = Buffer.from(Uint32Array.of(0, ...words).buffer)
      request.set([majorOpcode, minorOpcode, words.length + 1])
      const client = this.#client
      client.seq_num++
      client.pack_stream.put(request)
      client.replies[client.seq_num] = [(reply: Buffer) => reply, onReply]
      client.pack_stream.submit(true)
    })
  }

  newId(): number {
    return this.#client.AllocID()
  }

  atom(name: string): Promise<number> {
    const atom = this.#atoms.get(name) ?? this.request<number>('InternAtom', false, name)
    this.#atoms.set(name, atom)
    return atom
  }

  /** Empty when the property, or the window, is not there. */
  async readProperty(window: number, atom: number): Promise<Buffer> {
    const reply = this.request<{ data: Buffer }>('GetProperty', 0, window, atom, 0, 0, LONGEST_PROPERTY_WORDS)
    return reply.then(({ data }) => data).catch(() => Buffer.alloc(0))
  }

  async readNumbers(window: number, atom: number): Promise<number[]> {
    const data = await this.readProperty(window, atom)
    return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4))
  }

  writeNumbers(window: number, atom: number, type: number, numbers: number[]): void {
    this.send('ChangeProperty', 0, window, atom, type, 32, Buffer.from(Uint32Array.from(numbers).buffer))
  }

  close(): void {
    if (this.#isClosed) return
    this.#isClosed = true
    this.#client.terminate()
    for (const reject of this.#waiting) reject(new Error('The X server is gone'))
  }

  /** `send` makes the request. */
  #ask<Reply>(send: (onReply: (error: Error | null, reply: Reply) => true) => void): Promise<Reply> {
    return new Promise((resolve, reject) => {
      if (this.#isClosed) return reject(new Error('The X server is gone'))
      this.#waiting.add(reject)
      send((error, reply) => {
        this.#waiting.delete(reject)
        if (error) reject(error)
        else resolve(reply)
        return true
      })
    })
  }
}
