/** PUT to a signed address of the object storage. It gets neither the token nor the client header. */
import { APIError } from '@renderer/lib/cloud/api-error'
import { MINUTE } from '@shared/time/durations'
import type { PutOptions } from '@shared/upload/parts'

/** A limit on the whole request would fail a large part on a slow line. */
const STALL_MS = MINUTE

/**
 * One attempt. Without a `contentType` that of a blob counts. Returns the ETag, which may be empty. Uses
 * `XMLHttpRequest` because `fetch` reports no progress of an upload.
 */
export function putOnce(
  url: string,
  body: BlobPart,
  label: string,
  { contentType, signal, onProgress }: PutOptions & { contentType?: string } = {},
) {
  return new Promise<string>((resolve, reject) => {
    signal?.throwIfAborted()
    const request = new XMLHttpRequest()
    const failure = (reason: string | number, code?: string) =>
      new APIError(`${label} failed: ${reason}`, request.status, code)
    const stop = (reason: unknown) => {
      reject(reason)
      request.abort()
    }
    const cancel = () => stop(signal?.reason)
    const watchForStall = () => setTimeout(() => stop(failure('the connection timed out', 'TIMEOUT')), STALL_MS)
    let stallTimer = watchForStall()

    request.upload.onprogress = ({ loaded }) => {
      clearTimeout(stallTimer)
      stallTimer = watchForStall()
      onProgress?.(loaded)
    }
    request.onloadend = () => {
      clearTimeout(stallTimer)
      signal?.removeEventListener('abort', cancel)
      if (request.status >= 200 && request.status < 300) resolve(request.getResponseHeader('ETag') ?? '')
      else reject(request.status ? failure(request.status) : failure('Network error', 'NETWORK_ERROR'))
    }
    signal?.addEventListener('abort', cancel)
    request.open('PUT', url)
    if (contentType) request.setRequestHeader('Content-Type', contentType)
    request.send(body)
  })
}
