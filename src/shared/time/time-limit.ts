import type { Milliseconds } from './durations'

/** Whether `work` ended, well or badly, before the limit. The work itself is not stopped. */
export function settlesWithin(work: Promise<unknown>, limit: Milliseconds): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, limit, false)
    const onSettled = () => {
      clearTimeout(timer)
      resolve(true)
    }
    work.then(onSettled, onSettled)
  })
}

/** Null when it fails or takes longer than that. */
export async function answerWithin<Answer>(work: Promise<Answer>, limit: Milliseconds): Promise<Answer | null> {
  return (await settlesWithin(work, limit)) ? work.catch(() => null) : null
}
