import { AppError, errorMessage } from '@shared/errors'
import type { ShellSecrets } from '../../api'
import type { Bus } from '../bus'
import { seal, unseal } from './cipher'
import { readKeys, SECRET_SERVICE } from './keyring'

/** Encrypts small secrets with a random key that only the person's keyring holds. Without one, nothing is encrypted. */
export class Secrets implements ShellSecrets {
  isSupported = false
  readonly ready: Promise<void>
  #keys: Promise<Buffer[]> | null = null

  constructor(
    private readonly appName: string,
    private readonly bus: Promise<Bus | null>,
  ) {
    this.ready = this.#followKeyring().catch(warn)
  }

  async isAvailable(): Promise<boolean> {
    return (await this.#getKeys()).length > 0
  }

  async encrypt(text: string): Promise<Uint8Array> {
    const [key] = await this.#requireKeys()
    return seal(key, text)
  }

  async decrypt(bytes: Uint8Array): Promise<{ text: string; shouldReEncrypt: boolean }> {
    for (const [index, key] of (await this.#requireKeys()).entries()) {
      const text = unseal(key, bytes)
      if (text !== null) return { text, shouldReEncrypt: index > 0 }
    }
    throw new AppError('DECRYPTION_FAILED', 'The secret is damaged, or its key is no longer in the keyring')
  }

  async #followKeyring(): Promise<void> {
    const bus = await this.bus
    await bus?.watchAvailability(SECRET_SERVICE.service, (isAvailable) => {
      this.isSupported = isAvailable
    })
  }

  async #requireKeys(): Promise<[Buffer, ...Buffer[]]> {
    const [first, ...others] = await this.#getKeys()
    if (!first) throw new AppError('ENCRYPTION_UNAVAILABLE', 'Encryption is not available')
    return [first, ...others]
  }

  /** Keys are remembered, their absence is not: the keyring may be unlocked later. */
  async #getKeys(): Promise<Buffer[]> {
    this.#keys ??= this.#readKeys()
    const keys = await this.#keys
    if (keys.length === 0) this.#keys = null
    return keys
  }

  async #readKeys(): Promise<Buffer[]> {
    const [bus] = await Promise.all([this.bus, this.ready])
    if (!bus || !this.isSupported) return []
    try {
      return await readKeys(bus, this.appName)
    } catch (error) {
      warn(error)
      return []
    }
  }
}

function warn(error: unknown): void {
  console.warn('[Desktop] the keyring could not be read:', errorMessage(error))
}
