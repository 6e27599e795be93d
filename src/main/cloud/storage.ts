import { request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { AppError } from '@shared/errors'
import { MINUTE } from '@shared/time/durations'
import type { PutOptions } from '@shared/upload/parts'
import { getCloudLocation } from './addresses'
import { isFromLocalNetwork } from './client'
import { findProxyAgent } from './proxy-agent'

/** However slow the line is, some bytes go out within this time. */
const STALL_MS = MINUTE
const TIMEOUT_MS = 30 * MINUTE

/** `status` is 0 when no answer came. */
export class StorageError extends AppError {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(status ? `HTTP_${status}` : 'NETWORK_ERROR', message)
  }
}

/** One attempt to send bytes to a signed address, which needs no token. Returns the ETag, if there is one. */
export async function putToStorage(
  url: string,
  bytes: Uint8Array,
  { contentType, signal, onProgress }: PutOptions & { contentType?: string } = {},
): Promise<string> {
  const timeLimit = AbortSignal.timeout(TIMEOUT_MS)
  const agent = await findProxyAgent(url)
  return new Promise((resolve, reject) => {
    const open = url.startsWith('https:') ? requestHttps : requestHttp
    const outgoing = open(url, {
      method: 'PUT',
      agent,
      ca: getCloudLocation().certificate,
      headers: { 'Content-Length': bytes.length, ...(contentType && { 'Content-Type': contentType }) },
      signal: signal ? AbortSignal.any([timeLimit, signal]) : timeLimit,
    })
    const fail = (error: Error) => reject(signal?.aborted ? signal.reason : new StorageError(0, error.message))
    outgoing.setTimeout(STALL_MS, () => outgoing.destroy(new Error('Storage stopped answering')))
    outgoing.on('error', fail)
    outgoing.on('response', (reply) => {
      let replyBytes = 0
      reply.on('error', fail).on('data', (piece: Buffer) => {
        replyBytes += piece.length
      })
      reply.on('end', () => {
        const { statusCode = 0, headers } = reply
        // Some storage calls its empty answer a page.
        const isPage = replyBytes > 0 && /^(text\/html|$)/.test(headers['content-type'] ?? '')
        const isStored = statusCode < 300 && !isPage
        if (!isStored && isFromLocalNetwork(statusCode)) return fail(new Error('The answer did not come from storage'))
        if (!isStored) return reject(new StorageError(statusCode, `Storage answered with HTTP ${statusCode}`))
        onProgress?.(bytes.length)
        resolve(headers.etag ?? '')
      })
    })
    outgoing.end(bytes)
  })
}
