/*
 * Reduces a test's status to what the page draws. It is a pure function: job ids fall away, and a
 * figure that is not known becomes null.
 */
import type { TestStatus } from './slots'

export type TryView =
  | { kind: 'empty' }
  | { kind: 'busy'; percent: number | null; queued: number | null }
  | { kind: 'ok'; text: string; tookSeconds: number; lengthSeconds: number | null; cut: boolean }
  | { kind: 'error'; message: string }

/** `clipSeconds` is the length of the clip, where the page knows it. */
export function tryViewOf(status: TestStatus, clipSeconds: number | null): TryView {
  // Every kind returns and there is no default, so under strict checks a new status kind fails to
  // compile until it is handled here.
  switch (status.kind) {
    case 'idle':
    case 'picking':
      return { kind: 'empty' }
    case 'queued':
      return { kind: 'busy', percent: null, queued: status.position }
    case 'running':
      return { kind: 'busy', percent: status.percent === undefined ? null : Math.round(status.percent), queued: null }
    case 'cancelling':
      return { kind: 'busy', percent: null, queued: null }
    case 'err':
      return { kind: 'error', message: status.error }
    case 'ok':
      // `truncatedAtSeconds` goes before the clip's own length and also sets `cut`. Without it, a
      // 12 s clip keeps 12 and is not cut.
      return {
        kind: 'ok',
        text: status.text,
        tookSeconds: Math.ceil(status.elapsedMs / 1000),
        lengthSeconds: status.truncatedAtSeconds ?? clipSeconds,
        cut: status.truncatedAtSeconds !== undefined,
      }
  }
}
