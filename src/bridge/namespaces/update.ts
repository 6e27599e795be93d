/*
 * Lets a page check for an update, follow it through pushes and install it, at once or after a
 * meeting. An offer made after a meeting can be withdrawn by a later push, so a page that shows
 * one should listen for both. `restartAfterMeeting` may answer `installed: false` with a reason.
 */
import { push, request } from '../operations'

/**
 * `updateAvailable: false` may come with an `error`, so look at that before telling anyone that
 * there is no newer version.
 */
export interface UpdateCheckResult {
  updateAvailable: boolean
  version?: string
  error?: string
  otherCopy?: boolean
}

export const update = {
  getState: request<() => { supported: true; downloadedVersion: string | null }>('update:get-state'),
  check: request<() => UpdateCheckResult>('update:check'),
  install: request<() => boolean>('update:install'),
  restartAfterMeeting:
    request<() => { installed: boolean; reason?: 'busy' | 'not-downloaded' }>('update:restart-after-meeting'),
  laterAfterMeeting: request<(version: string) => void>('update:later-after-meeting'),
  onChecking: push.disposer<[]>('update:checking'),
  onAvailable: push.disposer<[update: { version: string }]>('update:available'),
  onProgress: push.disposer<[progress: { percent: number }]>('update:progress'),
  onDownloaded: push.disposer<[update: { version: string; releaseDate: string }]>('update:downloaded'),
  onNotAvailable: push.disposer<[current: { version: string }]>('update:not-available'),
  onError: push.disposer<[error: { message: string; code?: string }]>('update:error'),
  onOfferAfterMeeting: push.disposer<[update: { version: string }]>('update:offer-after-meeting'),
  onOfferAfterMeetingWithdrawn: push.disposer<[]>('update:offer-after-meeting-withdrawn'),
}
