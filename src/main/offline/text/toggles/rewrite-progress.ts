/** How far a model is with writing a text again, judged by how much of it has arrived. */

/** Only the end of the run is 100. */
export const REWRITE_PROGRESS_CAP = 99
const REWRITE_PROGRESS_INTERVAL_MS = 1000

/** Returns the function that takes each piece of the answer. */
export function createRewriteProgress({
  inputChars,
  from,
  to,
  onProgress,
  now = () => performance.now(),
}: {
  inputChars: number
  /** In percent of the whole run. */
  from: number
  to: number
  onProgress?(percent: number): void
  now?(): number
}): (chunk: string) => void {
  const end = Math.min(to, REWRITE_PROGRESS_CAP)
  let outputChars = 0
  let reported = { at: Number.NEGATIVE_INFINITY, percent: -1 }
  return (chunk) => {
    outputChars += chunk.length
    const at = now()
    const percent = Math.floor(from + (end - from) * Math.min(1, outputChars / inputChars))
    if (at - reported.at < REWRITE_PROGRESS_INTERVAL_MS || percent <= reported.percent) return
    reported = { at, percent }
    onProgress?.(percent)
  }
}
