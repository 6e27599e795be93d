/** Times as a person types and reads them for a cut: "1:05", "1:02:03.5". */
import { clockText } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'

const WHOLE = /^\d+$/
const WITH_FRACTION = /^\d+(\.\d+)?$/

/** Null for anything that is no time. */
export function parseClipTime(text: string): Seconds | null {
  const parts = text.trim().replace(',', '.').split(':')
  const isTime =
    parts.length <= 3 &&
    parts.every((part, index) => {
      const pattern = index === parts.length - 1 ? WITH_FRACTION : WHOLE
      // Only the first part may pass 59, so "75:00" is 4500 while "1:60" is no time.
      return pattern.test(part) && (index === 0 || Number(part) < 60)
    })
  const time = parts.reduce((total, part) => total * 60 + Number(part), 0)
  return isTime && Number.isFinite(time) ? time : null
}

export function formatClipTime(time: Seconds): string {
  // Rounding to tenths comes before the split into clock and fraction, so that 59.96 becomes 600
  // tenths and reads "1:00", not "0:59" with ten tenths.
  const tenths = Number.isFinite(time) ? Math.round(Math.max(0, time) * 10) : 0
  const clock = clockText(Math.floor(tenths / 10))
  return tenths % 10 === 0 ? clock : `${clock}.${tenths % 10}`
}
