/*
 * Starts and stops a capture by request and brings its sound and events to the page that
 * subscribed. Both pushes are shared by all captures and name the capture in their first argument,
 * so `subscribe` filters them by id. It leaves the function that removes its two listeners in
 * `page.keyed` under that id, where `unsubscribe` finds it.
 */
import { local, type PageContext, push, request } from '../operations'

export type CaptureCandidate =
  { kind: 'process-exclude' } | { kind: 'endpoint'; role: 'communications' | 'console'; skipIfConsole: boolean }

export interface NativePlan {
  mode: 'fallback' | 'chromium' | 'process' | 'communications' | 'auto'
  /** Tried from first to last. */
  candidates: CaptureCandidate[]
  primary: 'native' | 'chromium'
  reason: string
  windowsBuild: number | null
  gpuCompositing: string | null
}

export type HelperEvent =
  | {
      event: 'started'
      mode: string
      sampleRate: number
      channels: number
      endpointName: string | null
      sameAsConsole?: boolean
    }
  | { event: 'level'; rms: number; peak: number; frames: number }
  | { event: 'error'; stage: string; message: string; hr?: string }
  | { event: 'stderr'; text: string }

/** Pages hear these through `subscribe`, one capture at a time. */
export const nativePcm = push.additive<[captureId: string, frames: Uint8Array]>('system-audio:native-pcm')
export const nativeEvent = push.additive<[captureId: string, event: HelperEvent]>('system-audio:native-event')

/**
 * Does nothing for an id without an entry, so it may be called twice. It only ends the listening;
 * the capture itself is ended by `stop`.
 */
function unsubscribe(page: PageContext, captureId: string): void {
  page.keyed.get(captureId)?.()
  page.keyed.delete(captureId)
}

export const nativeSystemAudio = {
  releaseOwner: request<() => number>('system-audio:native-release-owner'),
  getPlan: request<() => NativePlan>('system-audio:native-plan'),
  /** Rejects when the helper cannot be started. How it goes on comes as events. */
  start: request<(candidate: CaptureCandidate) => string>('system-audio:native-start'),
  stop: request<(captureId: string) => boolean>('system-audio:native-stop'),
  subscribe: local(
    (page) => (captureId: string, onPcm: (frames: Uint8Array) => void, onEvent: (event: HelperEvent) => void) => {
      // Without this a second `subscribe` for the same id would overwrite the entry: the first
      // pair of listeners could no longer be removed through it, and each frame would be handled
      // twice.
      unsubscribe(page, captureId)
      const stopPcm = page.listen(nativePcm, (id, frames) => {
        // With captures `a` and `b` running, the listener for `a` is also called with the frames
        // of `b` and drops them here.
        if (id === captureId) onPcm(frames)
      })
      const stopEvents = page.listen(nativeEvent, (id, event) => {
        if (id === captureId) onEvent(event)
      })
      page.keyed.set(captureId, () => {
        stopPcm()
        stopEvents()
      })
    },
  ),
  unsubscribe: local((page) => (captureId: string) => unsubscribe(page, captureId)),
}
