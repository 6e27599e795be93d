import { createHash, createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto'
import { getServiceValue, setServiceValue } from '@cloud/store/service-values'
import type { Store } from '@cloud/store/store'
import { SECOND } from '@shared/time/durations'

interface AccessClaims {
  /** The user's id. */
  sub: string
  session_id: string
  generation: number
}

export function randomToken(): string {
  return randomBytes(32).toString('base64url')
}

/** The form in which a token is stored. */
export function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('base64url')
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
const JWT_HEADER = encode({ alg: 'HS256', typ: 'JWT' })

/** Everything that needs the service's signing key, which is made at the first start. */
export class Tokens {
  accessLifetimeSeconds = 3600
  readonly #store: Store
  readonly #key: string

  constructor(store: Store) {
    const storedKey = getServiceValue(store, 'signing_key')
    this.#store = store
    this.#key = storedKey ?? randomToken()
    if (!storedKey) setServiceValue(store, 'signing_key', this.#key)
  }

  /** `expiresAt` is in seconds since the epoch. */
  signAccessToken(claims: AccessClaims): { token: string; expiresAt: number } {
    const issuedAt = Math.floor(this.#store.now() / SECOND)
    const expiresAt = issuedAt + this.accessLifetimeSeconds
    const signed = `${JWT_HEADER}.${encode({ ...claims, jti: randomUUID(), iat: issuedAt, exp: expiresAt })}`
    return { token: `${signed}.${this.#sign(signed)}`, expiresAt }
  }

  /** Nothing for a token that is malformed, forged or expired. */
  readAccessToken(token: string): AccessClaims | undefined {
    const [, payload = ''] = token.split('.')
    const signed = `${JWT_HEADER}.${payload}`
    if (!isSameSecret(token, `${signed}.${this.#sign(signed)}`)) return undefined

    const claims: AccessClaims & { exp: number } = JSON.parse(Buffer.from(payload, 'base64url').toString())
    return claims.exp * SECOND > this.#store.now() ? claims : undefined
  }

  /** Always the same for one token, so it can be told a second time although only its hash is stored. */
  successorOf(refreshToken: string): string {
    return this.#sign(`refresh:${refreshToken}`)
  }

  /** For a signed address. */
  signatureOf(text: string): string {
    return this.#sign(`address:${text}`)
  }

  isSignatureOf(text: string, signature: string): boolean {
    return isSameSecret(signature, this.signatureOf(text))
  }

  #sign(text: string): string {
    return createHmac('sha256', this.#key).update(text).digest('base64url')
  }
}

function isSameSecret(givenText: string, expectedText: string): boolean {
  const [given, expected] = [Buffer.from(givenText), Buffer.from(expectedText)]
  return given.length === expected.length && timingSafeEqual(given, expected)
}
