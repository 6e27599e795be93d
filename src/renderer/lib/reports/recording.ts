/** What recordings and their uploads tell support. Nothing here throws, and reports need the person's consent. */

import { addBreadcrumb, captureMessage } from '@renderer/lib/errors/reporting'
import type { Breadcrumb } from '@shared/breadcrumb'
import { postEvent } from './events'

type Details = Record<string, unknown>

export function recordingBreadcrumb(message: string, data?: Details, level: Breadcrumb['level'] = 'info'): void {
  addBreadcrumb({ category: 'recording', message, data, level })
}

/**
 * Kept apart from the other breadcrumbs by category and prefix: `retry` is logged as `recovery:
 * retry`.
 */
export function recoveryBreadcrumb(message: string, data?: Details, level: Breadcrumb['level'] = 'info'): void {
  addBreadcrumb({ category: 'recording.recovery', message: `recovery: ${message}`, data, level })
}

export function captureRecordingAudioError(message: string, extra?: Details): void {
  captureMessage(message, { level: 'error', tags: { area: 'recording-audio' }, extra })
}

export function captureRecordingAudioWarning(message: string, extra?: Details): void {
  captureMessage(message, { level: 'warning', tags: { area: 'recording-audio' }, extra })
}

/**
 * The `area` tag is fixed here, so the caller's `area` goes into `step`. The transcript-only
 * registry passes `wav-janitor` and is found under `audio-recovery` with that step.
 */
export function captureAudioRecoveryFault(message: string, area: string, extra?: Details): void {
  captureMessage(message, { level: 'error', tags: { area: 'audio-recovery', step: area }, extra })
}

/**
 * Not awaited, because `postEvent` swallows a rejected request itself. The event name is in its
 * diagnostic set, so without consent to error reports nothing is sent.
 */
export function trackCaptureNoAudio(source: 'mic' | 'system' | 'both', reason: string): void {
  void postEvent('capture_no_audio', { source, reason })
}

/**
 * Also a diagnostic event, with the same need for consent.
 */
export function trackUploadResumed(reason: string, sizeBytes: number): void {
  void postEvent('upload_resumed', { reason, size_bytes: sizeBytes })
}
