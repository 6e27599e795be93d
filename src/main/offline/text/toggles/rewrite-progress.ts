/** How far a model is with writing a text again, judged by how much of it has arrived. */

/** Only the end of the run is 100. */
export const REWRITE_PROGRESS_CAP = 99
const REWRITE_PROGRESS_INTERVAL_MS = 1000

interface Band {
  inputChars: number
  from: number
  to: number
}

function rewriteStreamPercent({ outputChars, inputChars, from, to }: Band & { outputChars: number }): number {
  const start = Math.min(Math.max(from, 0), REWRITE_PROGRESS_CAP)
  const end = Math.min(Math.max(to, start), REWRITE_PROGRESS_CAP)
  const share = inputChars > 0 ? Math.min(1, Math.max(0, outputChars) / inputChars) : 0
  return start + (end - start) * (share || 0)
}

/** Returns the function that takes each piece of the answer. */
export function createRewriteProgress({
  onProgress,
  now = () => performance.now(),
  ...band
}: Band & {
  onProgress?: (percent: number) => void
  now?: () => number
}): (chunk: string) => void {
  let outputChars = 0
  let reported = { at: Number.NEGATIVE_INFINITY, percent: -1 }
  return (chunk) => {
    outputChars += chunk.length
    const at = now()
    const percent = Math.floor(rewriteStreamPercent({ ...band, outputChars }))
    if (at - reported.at < REWRITE_PROGRESS_INTERVAL_MS || percent <= reported.percent) return
    reported = { at, percent }
    onProgress?.(percent)
  }
}
