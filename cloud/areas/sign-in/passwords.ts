import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { MIN_PASSWORD_LENGTH } from '@shared/cloud/sign-in'

/** A hash names the cost it was made with, so the cost can rise without locking anybody out. */
interface HashCost {
  N: number
  r: number
  p: number
}

const COST: HashCost = { N: 2 ** 15, r: 8, p: 3 }
const KEY_BYTES = 32
const MAX_MEMORY_BYTES = 128 * 1024 * 1024

export const MAX_PASSWORD_LENGTH = 1024

export function isLongEnough(password: string): boolean {
  return password.length >= MIN_PASSWORD_LENGTH
}

export async function hashPassword(password: string, cost = COST): Promise<string> {
  const salt = randomBytes(16).toString('base64url')
  const key = await deriveKey(password, salt, cost)
  return ['scrypt', cost.N, cost.r, cost.p, salt, key.toString('base64url')].join('$')
}

/** Takes as long without a hash as with one, so that the time does not tell whether an account exists. */
export async function verifyPassword(password: string, hash: string | null | undefined): Promise<boolean> {
  if (!hash) {
    await hashPassword(password)
    return false
  }
  const [, N, r, p, salt = '', expected = ''] = hash.split('$')
  const key = await deriveKey(password, salt, { N: Number(N), r: Number(r), p: Number(p) })
  return timingSafeEqual(key, Buffer.from(expected, 'base64url'))
}

function deriveKey(password: string, salt: string, cost: HashCost): Promise<Buffer> {
  // Keyboards differ in whether they send "é" as one character or as two.
  const normalized = password.normalize('NFKC')
  return new Promise((resolve, reject) => {
    scrypt(normalized, salt, KEY_BYTES, { ...cost, maxmem: MAX_MEMORY_BYTES }, (error, key) =>
      error ? reject(error) : resolve(key),
    )
  })
}
