import { isOutage, UNREACHABLE_WAIT_MS } from '@renderer/lib/upload/coordinator/failed-pass'
import { getUploadCapabilities } from '@renderer/lib/upload/requests'
import { delay } from '@shared/time/delay'

/** The browser opens six connections to one host, and a request that waits a minute for one counts as stalled. */
const MOST_AT_ONCE = 2

let running = 0
const waiting: (() => void)[] = []

/** Runs the uploads of files two at a time, in the order of the calls. An abort also ends the wait. */
export async function takeTurn<Result>(signal: AbortSignal, upload: () => Promise<Result>): Promise<Result> {
  signal.throwIfAborted()
  if (running < MOST_AT_ONCE) running++
  else await waitForTurn(signal)
  try {
    await waitForService(signal)
    return await upload()
  } finally {
    const next = waiting.shift()
    if (next) next()
    else running--
  }
}

function waitForTurn(signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    waiting.push(resolve)
    signal.addEventListener('abort', () => {
      // One whose turn has come goes on, and finds the abort itself.
      const place = waiting.indexOf(resolve)
      if (place < 0) return
      waiting.splice(place, 1)
      reject(signal.reason)
    })
  })
}

/** Otherwise an outage of seconds would fail all the files that wait, one after the other. */
async function waitForService(signal: AbortSignal): Promise<void> {
  for (;;) {
    const isReachable = await getUploadCapabilities({ signal }).then(
      () => true,
      (error: unknown) => !isOutage(error),
    )
    signal.throwIfAborted()
    if (isReachable) return
    await delay(UNREACHABLE_WAIT_MS, signal)
  }
}
