import type { EventEmitter } from 'node:events'
import { join } from 'node:path'
import type { Message, MessageBus, Variant } from '@jellybrick/dbus-next'
import { AppError, errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'

type Library = typeof import('@jellybrick/dbus-next')

/** One interface of one object of one service. */
export interface Address {
  service: string
  path: string
  interface: string
}

export interface ServedInterface {
  properties?: Record<string, { signature: string; get(): unknown }>
  /** A method that gives several values returns them as a list. */
  methods?: Record<string, { takes?: string; gives?: string; run(...args: never[]): unknown }>
}

const DAEMON: Address = {
  service: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
}
export const PROPERTIES = 'org.freedesktop.DBus.Properties'

/** Long enough for a service that the bus has to start first. */
const TIMEOUT_MS = 5 * SECOND

/** Null when there is no such bus, or it does not answer. */
export async function connectBus(kind: 'session' | 'system', environment: NodeJS.ProcessEnv): Promise<Bus | null> {
  const busAddress = addressOf(kind, environment)
  if (!busAddress) return null
  const library = await import('@jellybrick/dbus-next')
  const connection = library.sessionBus({ busAddress })
  const isConnected = await new Promise<boolean>((resolve) => {
    const events: EventEmitter = connection
    events.once('connect', () => resolve(true))
    // Stays for the life of the connection: an error that has no listener would end the process.
    events.on('error', () => resolve(false))
    setTimeout(resolve, TIMEOUT_MS, false).unref()
  })
  if (isConnected) return new Bus(library, connection)
  connection.disconnect()
  return null
}

function addressOf(kind: 'session' | 'system', environment: NodeJS.ProcessEnv): string | undefined {
  if (kind === 'system') return environment.DBUS_SYSTEM_BUS_ADDRESS || 'unix:path=/var/run/dbus/system_bus_socket'
  const { DBUS_SESSION_BUS_ADDRESS: address, XDG_RUNTIME_DIR: runtimeFolder } = environment
  return address || (runtimeFolder && `unix:path=${join(runtimeFolder, 'bus')}`)
}

/** A connection to a D-Bus message bus. */
export class Bus {
  constructor(
    private readonly library: Library,
    private readonly connection: MessageBus,
  ) {
    connection.setMaxListeners(0)
  }

  /** The name that the bus gave this connection, such as `:1.42`. */
  get uniqueName(): string {
    return String(Reflect.get(this.connection, 'name'))
  }

  variant<Value>(signature: string, value: Value): Variant<Value> {
    return new this.library.Variant(signature, value)
  }

  call<Reply extends unknown[] = []>(to: Address, member: string, signature = '', ...body: unknown[]): Promise<Reply> {
    return new Promise((resolve, reject) => {
      const giveUp = () => reject(new AppError('TIMEOUT', `${to.service} did not answer ${member}`))
      const timer = setTimeout(giveUp, TIMEOUT_MS).unref()
      this.callPatiently<Reply>(to, member, signature, ...body)
        .then(resolve, reject)
        .finally(() => clearTimeout(timer))
    })
  }

  /** Waits as long as it takes. For what has to be given back, however late a busy computer grants it. */
  async callPatiently<Reply extends unknown[]>(
    { service: destination, ...object }: Address,
    member: string,
    signature: string,
    ...body: unknown[]
  ): Promise<Reply> {
    const message = new this.library.Message({ destination, ...object, member, signature, body })
    return (await this.connection.call(message))?.body as Reply
  }

  async getProperty<Value>(of: Address, name: string): Promise<Value> {
    const [{ value }] = await this.call<[Variant<Value>]>(
      { ...of, interface: PROPERTIES },
      'Get',
      'ss',
      of.interface,
      name,
    )
    return value
  }

  async onSignal<Body extends unknown[]>(from: Address, member: string, listener: (...body: Body) => void) {
    this.connection.on('message', (message: Message) => {
      const isMatch = message.member === member && message.path === from.path && message.interface === from.interface
      if (isMatch && message.type === this.library.MessageType.SIGNAL) listener(...(message.body as Body))
    })
    const rule = `type='signal',sender='${from.service}',path='${from.path}',interface='${from.interface}',member='${member}'`
    await this.call(DAEMON, 'AddMatch', 's', rule)
  }

  /** Reports whether the service runs: once before it resolves, and again at every change. */
  async watchService(service: string, listener: (isRunning: boolean) => void): Promise<void> {
    await this.onSignal(DAEMON, 'NameOwnerChanged', (name: string, _oldOwner: string, newOwner: string) => {
      if (name === service) listener(newOwner !== '')
    })
    const [isRunning] = await this.call<[boolean]>(DAEMON, 'NameHasOwner', 's', service)
    listener(isRunning)
  }

  /** Like `watchService`, but a service that the bus starts on demand counts as there. */
  async watchAvailability(service: string, listener: (isAvailable: boolean) => void): Promise<void> {
    const [startable] = await this.call<[string[]]>(DAEMON, 'ListActivatableNames')
    await this.watchService(service, (isRunning) => listener(isRunning || startable.includes(service)))
  }

  async takeName(service: string): Promise<void> {
    await this.call(DAEMON, 'RequestName', 'su', service, 0)
  }

  async releaseName(service: string): Promise<void> {
    await this.call(DAEMON, 'ReleaseName', 's', service)
  }

  serve(at: Address, { properties = {}, methods = {} }: ServedInterface): Unsubscribe {
    class Served extends this.library.interface.Interface {}
    for (const [name, { get }] of Object.entries(properties)) Object.defineProperty(Served.prototype, name, { get })
    for (const [name, { run }] of Object.entries(methods)) Object.defineProperty(Served.prototype, name, { value: run })
    Served.configureMembers({
      properties: mapValues(properties, ({ signature }) => ({ signature, access: 'read' as const })),
      methods: mapValues(methods, ({ takes, gives }) => ({ inSignature: takes, outSignature: gives })),
    })
    // The library's constructor hides the members it has just put on the prototype behind empty fields.
    const { $properties, $methods } = Served.prototype
    const served = Object.assign(new Served(at.interface), { $properties, $methods })
    this.connection.export(at.path, served)
    return () => this.connection.unexport(at.path, served)
  }

  emit(from: Address, member: string, signature = '', ...body: unknown[]): void {
    try {
      this.connection.send(this.library.Message.newSignal(from.path, from.interface, member, signature, body))
    } catch (error) {
      console.warn(`[Desktop] ${member} was not sent:`, errorMessage(error))
    }
  }

  close(): void {
    this.connection.disconnect()
  }
}

function mapValues<From, To>(record: Record<string, From>, map: (value: From) => To): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, map(value)]))
}
