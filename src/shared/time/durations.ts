/**
 * Numbers with a unit. A plain number fits either, so literals and arithmetic need no conversion; but one unit does not
 * compile where the other is expected.
 */
export type Seconds = number & { readonly __unit?: 'seconds' }
export type Milliseconds = number & { readonly __unit?: 'milliseconds' }

export const SECOND: Milliseconds = 1000
export const MINUTE: Milliseconds = 60 * SECOND
export const HOUR: Milliseconds = 60 * MINUTE
export const DAY: Milliseconds = 24 * HOUR

export function toMilliseconds(seconds: Seconds): Milliseconds {
  return Math.round(seconds * SECOND)
}
