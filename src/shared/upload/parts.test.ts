/*
 * Runs `sendParts` against an in-memory file and a scripted `put`, with no network. `transferOf`
 * builds the shared transfer, in which part 2 is already held, and each test replaces `put` to
 * steer retries, failures or a cancel.
 */
import { expect, test } from 'vitest'
import { type PartsTransfer, sendParts } from './parts'

const FILE = 'aabbccdde'

function transferOf(changes: Partial<PartsTransfer<string>> & Pick<PartsTransfer<string>, 'put'>) {
  // Nine characters in parts of two make five parts, the last of them only `e`.
  const parts = [1, 2, 3, 4, 5].map((partNumber) => ({ partNumber, url: `part-${partNumber}`, expiresIn: 60 }))
  return {
    file: { size: FILE.length, read: async (start: number, end: number) => FILE.slice(start, end) },
    upload: { uploadId: 'u', partSizeBytes: 2, parts, uploadedParts: [{ PartNumber: 2, ETag: 'held', Size: 2 }] },
    concurrency: 2,
    retryDelaysMs: [0, 0],
    ...changes,
  }
}

test('sends what is not held, two at a time, again after a failure or without an ETag', async () => {
  const answers = [() => Promise.reject({ status: 503 }), async () => '']
  const loaded: number[] = []
  let [inFlight, mostInFlight] = [0, 0]
  const parts = await sendParts(
    transferOf({
      onProgress: (progress) => loaded.push(progress.loaded),
      async put(url, bytes, { onProgress }) {
        mostInFlight = Math.max(mostInFlight, ++inFlight)
        onProgress?.(1)
        // Holds the request open for a turn of the event loop, so that the other sender's request
        // overlaps it.
        await new Promise((resolve) => setTimeout(resolve))
        inFlight--
        // The scripted answers are promises, hence truthy even when they resolve to an empty ETag,
        // so `||` falls through only once they are used up.
        return (url === 'part-1' && answers.shift()?.()) || bytes
      },
    }),
  )
  expect(parts).toEqual(['aa', 'held', 'cc', 'dd', 'e'].map((ETag, index) => ({ PartNumber: index + 1, ETag })))
  // Progress starts at the 2 held bytes; the retries of part 1 report byte 1 again, which adds
  // nothing.
  expect({ loaded, mostInFlight, answers }).toEqual({ loaded: [3, 4, 5, 6, 7, 8, 9], mostInFlight: 2, answers: [] })
})

test.each([
  { status: 403, attempts: 1 },
  { status: 429, attempts: 3 },
  { status: 0, attempts: 3 },
])('a part that fails with $status after $attempts attempts stops the others', async ({ status, attempts }) => {
  const sent: string[] = []
  const put: PartsTransfer<string>['put'] = (url, _bytes, { signal }) => {
    sent.push(url)
    if (url === 'part-3') return Promise.reject({ status })
    // Stays pending until the failure of part 3 aborts the shared signal; the later `stopped`
    // error cannot replace the first reason.
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new Error('stopped'))))
  }
  await expect(sendParts(transferOf({ put }))).rejects.toEqual({ status })
  expect(sent).toEqual(['part-1', ...Array(attempts).fill('part-3')])
})

test('a cancel ends the wait for a retry', async () => {
  const controller = new AbortController()
  const put = async () => {
    // The timer fires after the rejection has been handled, so the abort lands during the long
    // wait.
    setTimeout(() => controller.abort())
    throw new Error('offline')
  }
  const transfer = transferOf({ put, signal: controller.signal, retryDelaysMs: [1e9] })
  await expect(sendParts(transfer)).rejects.toMatchObject({ name: 'AbortError' })
})
