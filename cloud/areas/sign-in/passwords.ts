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

/** Of the passwords that are tried first, those that are long enough. */
const WELL_KNOWN = new Set(
  `0123456789 0987654321 1234567890 12345678910 1234567891 123456789a a123456789 1234512345 1q2w3e4r5t 1q2w3e4r5t6y
  1qaz2wsx3edc abc1234567 abcd123456 administrator asdfghjkl1 basketball dragon1234 football123 iloveyou123 iloveyou12
  letmein123 monkey12345 passw0rd123 password01 password10 password11 password12 password123 password1234 password12345
  password123456 passwordpassword princess123 q1w2e3r4t5 qazwsxedcrfv qwerty1234 qwerty12345 qwerty123456 qwertyuiop
  qwertyuiop123 starwars123 sunshine123 superman123 trustno1trustno1 welcome123 welcome1234 zxcvbnm123`.split(/\s+/),
)

/** Also one or two characters again and again. */
export function isWellKnown(password: string): boolean {
  return WELL_KNOWN.has(password.toLowerCase()) || /^(..?)\1+.?$/s.test(password)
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
