/** The access token on disk, encrypted by the system. Without such a service it lives in memory only. */
import { getSetting, setSetting } from '@main/database/settings'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'

const log = createLogger('OfflineTokenExtender')

export const CACHED_TOKEN_KEY = 'cached_auth_token'
export const CACHED_TOKEN_EXPIRY_KEY = 'cached_auth_token_expiry'

interface CachedToken {
  token: string
  expiresAt: number | null
}

/** Encrypting takes its time, so writes can overtake each other; only the latest may land. */
let writeGeneration = 0

/** Never throws. It does not touch the last time online: a refreshed token must not extend the grace period. */
export async function cacheToken(token: string | null, expiresAt: number | null): Promise<void> {
  const generation = ++writeGeneration
  try {
    if (!token) return clearCachedToken()
    if (!(await getShell().secrets.isAvailable())) {
      return log.warn('encryption not available; the token is kept in memory only')
    }
    const sealed = await seal(token)
    if (generation !== writeGeneration) return
    setSetting(CACHED_TOKEN_KEY, sealed)
    setSetting(CACHED_TOKEN_EXPIRY_KEY, `${expiresAt ?? 0}`)
  } catch (error) {
    log.warn('cacheToken encryption failed:', error)
  }
}

export function clearCachedToken(): void {
  writeGeneration++
  setSetting(CACHED_TOKEN_KEY, '')
  setSetting(CACHED_TOKEN_EXPIRY_KEY, '0')
}

/** Null when there is none, it has expired, or it cannot be decrypted. */
export async function getCachedToken(now = Date.now()): Promise<CachedToken | null> {
  const generation = writeGeneration
  const sealed = getSetting(CACHED_TOKEN_KEY)
  const expiresAt = Number(getSetting(CACHED_TOKEN_EXPIRY_KEY)) || null
  if (!sealed || (expiresAt !== null && expiresAt <= now)) return null
  const { secrets } = getShell()
  const canDecrypt = await secrets.isAvailable().catch((error: unknown) => {
    log.warn('getCachedToken availability check failed:', error)
    return false
  })
  if (!canDecrypt) return null
  try {
    const { text: token, shouldReEncrypt } = await secrets.decrypt(Buffer.from(sealed, 'base64'))
    if (!token) return null
    if (shouldReEncrypt) await sealAgain(token, sealed, generation)
    return { token, expiresAt }
  } catch (error) {
    log.warn('getCachedToken decryption failed:', error)
    return null
  }
}

async function sealAgain(token: string, oldSealed: string, generation: number): Promise<void> {
  try {
    const sealed = await seal(token)
    if (generation === writeGeneration && getSetting(CACHED_TOKEN_KEY) === oldSealed)
      setSetting(CACHED_TOKEN_KEY, sealed)
  } catch (error) {
    log.warn('getCachedToken re-encryption failed:', error)
  }
}

async function seal(token: string): Promise<string> {
  return Buffer.from(await getShell().secrets.encrypt(token)).toString('base64')
}
