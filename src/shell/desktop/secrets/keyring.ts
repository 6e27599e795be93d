import { randomBytes } from 'node:crypto'
import { errorMessage } from '@shared/errors'
import type { Address, Bus } from '../bus'
import { KEY_BYTES } from './cipher'

const SECRET_SERVICE: Address = {
  service: 'org.freedesktop.secrets',
  path: '/org/freedesktop/secrets',
  interface: 'org.freedesktop.Secret.Service',
}
const NO_OBJECT = '/'

type Secret = [session: string, parameters: Buffer, value: Buffer, contentType: string]

/** The keyring of a Linux desktop. */
export class Keyring {
  isSupported = false
  readonly ready: Promise<void>

  constructor(
    private readonly appName: string,
    private readonly bus: Promise<Bus | null>,
  ) {
    this.ready = this.#follow().catch((error) => console.warn('[Desktop] no keyring:', errorMessage(error)))
  }

  async readKeys(): Promise<Buffer[]> {
    const [bus] = await Promise.all([this.bus, this.ready])
    return bus && this.isSupported ? readKeys(bus, this.appName) : []
  }

  async #follow(): Promise<void> {
    const bus = await this.bus
    await bus?.watchAvailability(SECRET_SERVICE.service, (isAvailable) => {
      this.isSupported = isAvailable
    })
  }
}

/**
 * The application's keys in the person's keyring, in a steady order; the first call makes one. Two profiles that
 * start together may each make one, and neither replaces the other's. A locked or missing keyring gives no keys:
 * asking for its password would hold up whoever waits for a secret.
 */
async function readKeys(bus: Bus, appName: string): Promise<Buffer[]> {
  const attributes = { application: appName, purpose: 'storage-key' }
  // "plain" is enough: the key travels only over the person's own bus.
  const [, session] = await bus.call<[unknown, string]>(
    SECRET_SERVICE,
    'OpenSession',
    'sv',
    'plain',
    bus.variant('s', ''),
  )
  try {
    const [unlocked, locked] = await bus.call<[string[], string[]]>(SECRET_SERVICE, 'SearchItems', 'a{ss}', attributes)
    if (unlocked.length > 0) return await getValues(bus, session, unlocked)
    return locked.length > 0 ? [] : await createKey(bus, session, `${appName} storage key`, attributes)
  } finally {
    const address = { ...SECRET_SERVICE, path: session, interface: 'org.freedesktop.Secret.Session' }
    // A session that cannot be closed ends with our connection.
    bus.call(address, 'Close').catch(() => {})
  }
}

async function getValues(bus: Bus, session: string, items: string[]): Promise<Buffer[]> {
  const [secrets] = await bus.call<[Record<string, Secret>]>(SECRET_SERVICE, 'GetSecrets', 'aoo', items, session)
  return Object.entries(secrets)
    .sort(([one], [other]) => one.localeCompare(other, 'en', { numeric: true }))
    .map(([, [, , value]]) => Buffer.from(value.toString(), 'base64'))
    .filter((key) => key.length === KEY_BYTES)
}

async function createKey(bus: Bus, session: string, label: string, attributes: object): Promise<Buffer[]> {
  const [path] = await bus.call<[string]>(SECRET_SERVICE, 'ReadAlias', 's', 'default')
  const collection: Address = { ...SECRET_SERVICE, path, interface: 'org.freedesktop.Secret.Collection' }
  if (path === NO_OBJECT || (await bus.getProperty<boolean>(collection, 'Locked'))) return []

  const key = randomBytes(KEY_BYTES)
  const properties = {
    'org.freedesktop.Secret.Item.Label': bus.variant('s', label),
    'org.freedesktop.Secret.Item.Attributes': bus.variant('a{ss}', attributes),
  }
  const secret: Secret = [session, Buffer.alloc(0), Buffer.from(key.toString('base64')), 'text/plain']
  const [item] = await bus.call<[string]>(collection, 'CreateItem', 'a{sv}(oayays)b', properties, secret, false)
  return item === NO_OBJECT ? [] : [key]
}
