import { AppError, errorMessage } from '@shared/errors'
import type { ShellSecrets } from '../../api'
import { seal, unseal } from './cipher'

/** Encrypts small secrets with a random key that only the person's keyring holds. Without one, nothing is encrypted. */
export class Secrets implements ShellSecrets {
  #keys: Promise<Buffer[]> | null = null

  /** Of the keys the first seals and all open. None come from a keyring that is locked or missing. */
  constructor(private readonly readKeys: () => Promise<Buffer[]>) {}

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

  async #requireKeys(): Promise<[Buffer, ...Buffer[]]> {
    const [first, ...others] = await this.#getKeys()
    if (!first) throw new AppError('ENCRYPTION_UNAVAILABLE', 'Encryption is not available')
    return [first, ...others]
  }

  /** Keys are remembered, their absence is not: the keyring may be unlocked later. */
  async #getKeys(): Promise<Buffer[]> {
    this.#keys ??= this.readKeys().catch((error) => {
      console.warn('[Desktop] the keyring could not be read:', errorMessage(error))
      return []
    })
    const keys = await this.#keys
    if (keys.length === 0) this.#keys = null
    return keys
  }
}
