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
