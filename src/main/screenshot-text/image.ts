/** Where the images come from: a file of a screen recording, or a link into the cloud. */
import { readFile, stat } from 'node:fs/promises'
import { findCloudLocation } from '@main/cloud/addresses'
import { DownloadError, openDownload, readBytes } from '@main/cloud/download'
import type { PendingShot } from '@main/database/local/screenshot-text'
import { parseOwnPath } from '@main/files/own-folders'
import { errorCode } from '@shared/errors'
import { MINUTE } from '@shared/time/durations'

/**
 * Handed in from outside, so the service can join it with the signal of the running pass.
 */
export type FetchImage = (url: string, signal: AbortSignal) => Promise<Uint8Array>

/**
 * Has its own class because the service answers it by dropping the link, while an ordinary error
 * goes down as a failed attempt.
 */
export class ImageLinkExpiredError extends Error {
  override name = 'ImageLinkExpiredError'
}

/**
 * 33,554,432 bytes. An image of exactly this size still passes, since the check refuses only what
 * is larger.
 */
const MAX_IMAGE_BYTES = 32 * 1024 * 1024

/** Null when there is no such file any more. */
export function loadImage(shot: PendingShot, fetch: (url: string) => Promise<Uint8Array>): Promise<Uint8Array | null> {
  return shot.source === 'session' ? readImage(shot.image_path) : fetchAllowedImage(shot.image_url, fetch)
}

/** Only the cloud service is asked, and only over an encrypted connection: links come from pages. */
export function isAllowedImageUrl(address: string): boolean {
  const url = URL.parse(address)
  const host = URL.parse(findCloudLocation()?.apiUrl ?? '')?.hostname
  // The dots in front make the match end at a whole label: ".storage.api.x" ends with ".api.x",
  // but ".evil-api.x" does not. The host itself passes too, as ".api.x".
  return url?.protocol === 'https:' && Boolean(host) && `.${url.hostname}`.endsWith(`.${host}`)
}

/** The link is signed, so nobody's token is sent along. */
export async function fetchImage(url: string, signal: AbortSignal): Promise<Uint8Array> {
  // Whichever comes first ends the download: the caller's signal or one minute.
  const reply = await openDownload(url, AbortSignal.any([signal, AbortSignal.timeout(MINUTE)])).catch(
    (error: unknown) => {
      const status = error instanceof DownloadError ? error.status : undefined
      if (status === 401 || status === 403) throw new ImageLinkExpiredError(`Image link refused (${status})`)
      throw status ? new Error(`Image fetch failed (${status})`) : error
    },
  )
  try {
    const type = reply.headers['content-type']
    if (type && !/^(image\/|application\/octet-stream)/i.test(type)) throw new Error(`Not an image (${type})`)
    // Refuses a large image before its body is read. A missing length counts as 0 and passes here,
    // so the limit is handed to readBytes as well.
    assertSize(Number(reply.headers['content-length'] ?? 0))
    return await readBytes(reply, MAX_IMAGE_BYTES)
  } finally {
    // Runs after a throw too, so that a refused reply does not keep its connection open.
    reply.destroy()
  }
}

async function readImage(listedPath: string | null): Promise<Uint8Array | null> {
  const path = parseOwnPath(listedPath, ['recordings'])
  if (!path) return null
  const file = await stat(path).catch(() => null)
  if (!file) return null
  assertSize(file.size)
  return readFile(path).catch((error: unknown) => {
    // The file can vanish between stat and readFile; that also counts as gone, while other errors
    // reach the caller.
    if (errorCode(error) === 'ENOENT') return null
    throw error
  })
}

async function fetchAllowedImage(url: string | null, fetch: (url: string) => Promise<Uint8Array>): Promise<Uint8Array> {
  if (!url || !isAllowedImageUrl(url)) throw new ImageLinkExpiredError('No usable link')
  const image = await fetch(url)
  assertSize(image.length)
  return image
}

function assertSize(size: number): void {
  if (size > MAX_IMAGE_BYTES) throw new Error(`Image too large (${size} bytes)`)
}
