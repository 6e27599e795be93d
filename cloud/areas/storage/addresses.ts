/** Signed addresses. Each allows one thing on one object for a time, and needs no token. */
import { Refusal } from '@cloud/http/refusal'
import type { ServiceEnv } from '@cloud/http/router'
import { HOUR, SECOND, type Seconds } from '@shared/time/durations'

export const STORAGE_PATH = '/api/v1/storage'

/** Long enough for a large upload on a slow line, and for a player that stays open all day. */
export const ADDRESS_LIFETIME: Seconds = (24 * HOUR) / SECOND

/** The part of a request's context that an address needs. */
export interface Signer {
  req: { url: string }
  var: ServiceEnv['Variables']
}

export function objectReadUrl(c: Signer, key: string, contentType: string): string {
  return sign(c, 'GET', `/objects/${key}`, { type: contentType })
}

export function objectWriteUrl(c: Signer, key: string, contentType: string, sizeBytes: number): string {
  return sign(c, 'PUT', `/objects/${key}`, { type: contentType, size: String(sizeBytes) })
}

export function partWriteUrl(c: Signer, uploadId: string, partNumber: number): string {
  return sign(c, 'PUT', `/uploads/${uploadId}/${partNumber}`, {})
}

export function assertSigned(c: Signer, method: 'GET' | 'PUT'): void {
  const url = new URL(c.req.url)
  const signature = url.searchParams.get('signature') ?? ''
  url.searchParams.delete('signature')
  if (!c.var.tokens.isSignatureOf(signedText(method, url), signature)) {
    throw new Refusal(403, 'BAD_SIGNATURE', 'This address is not valid')
  }
  if (Number(url.searchParams.get('expires')) * SECOND <= c.var.store.now()) {
    throw new Refusal(403, 'ADDRESS_EXPIRED', 'This address has expired')
  }
}

function sign(c: Signer, method: string, path: string, terms: Record<string, string>): string {
  const expires = Math.floor(c.var.store.now() / SECOND) + ADDRESS_LIFETIME
  const url = new URL(
    `${STORAGE_PATH}${path}?${new URLSearchParams({ ...terms, expires: String(expires) })}`,
    c.req.url,
  )
  url.searchParams.set('signature', c.var.tokens.signatureOf(signedText(method, url)))
  return url.href
}

function signedText(method: string, { pathname, searchParams }: URL): string {
  return `${method} ${pathname}?${searchParams}`
}
