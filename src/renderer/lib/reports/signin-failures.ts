/** A failed browser sign-in can be reported only with a token, so it waits here until the person gets in. */

import { localStore } from '@renderer/lib/local-store'
import type { BrowserSignInMethod } from '@shared/cloud/sign-in'
import { isRecord } from '@shared/json'
import { DAY, SECOND } from '@shared/time/durations'
import { postEvent } from './events'

export interface OAuthAttemptInfo {
  build: 'store' | 'installer'
  /** How the browser returns the tokens. */
  callback: 'loopback' | 'protocol'
}

interface SigninCallbackFailure extends OAuthAttemptInfo {
  method: BrowserSignInMethod
  reason: string
  at: number
}

const QUEUE_KEY = 'quorvel-signin-failures'
const MAX_QUEUED = 10
export const MAX_AGE_MS = 7 * DAY

export function recordSigninCallbackFailure(failure: SigninCallbackFailure): void {
  // Keeps the newest ten: an eleventh failure pushes out the oldest.
  localStore.writeJson(QUEUE_KEY, [...readQueue(), failure].slice(-MAX_QUEUED))
}

export function flushSigninCallbackFailures(now = Date.now()): void {
  const queue = readQueue()
  if (queue.length === 0) return
  // Emptied before anything is sent, so that a second flush does not report the same failures
  // again. The price is that an event which cannot be sent is lost.
  localStore.remove(QUEUE_KEY)
  for (const { method, build, reason, callback, at } of queue) {
    if (now - at > MAX_AGE_MS) continue
    // A clock set back since the failure would give a negative age, which is sent as 0. An age of
    // 90,400 ms is sent as 90.
    const seconds = Math.max(0, Math.round((now - at) / SECOND))
    void postEvent('signin_callback_failed', { method, build, reason, callback, seconds_before_signin: seconds })
  }
}

function readQueue(): SigninCallbackFailure[] {
  const stored = localStore.readJson(QUEUE_KEY)
  // Of the fields only `at` is checked, because the age is computed from it. A stored value that
  // is not an array counts as an empty queue.
  return Array.isArray(stored) ? stored.filter((entry) => isRecord(entry) && typeof entry.at === 'number') : []
}
