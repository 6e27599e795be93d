import type { LiveCaptionsState } from '@bridge/namespaces/live-captions'
import { desktop } from '@renderer/lib/desktop'
import type { PreviewPaceReason, WhisperStreamingPaceEvent } from '@shared/recordings/live-events'
import { create } from 'zustand'

interface LivePreviewPace {
  sessionId: string | null
  /** The main process has turned the moving words off, so that the engine keeps up. */
  steppedAside: boolean
  reason: PreviewPaceReason | null
}

export const useLivePreviewPace = create<LivePreviewPace>(() => ({
  sessionId: null,
  steppedAside: false,
  reason: null,
}))

let areCaptionsOpen = false

export function resetLivePreviewPace(sessionId: string | null): void {
  useLivePreviewPace.setState({ sessionId, steppedAside: false, reason: null })
}

export function reportLivePreviewPace({ sessionId, steppedAside, reason }: WhisperStreamingPaceEvent): void {
  if (sessionId !== useLivePreviewPace.getState().sessionId) return
  useLivePreviewPace.setState({ steppedAside, reason })
  // A computer that has really fallen behind would only do so again.
  if (steppedAside && reason !== 'behind' && areCaptionsOpen) void tryLivePreviewAgain()
}

/** Whoever opens the captions is reading along: the words then come as quickly as this computer can bring them. */
export function followCaptions({ open }: Pick<LiveCaptionsState, 'open'>): void {
  const isOpened = open && !areCaptionsOpen
  areCaptionsOpen = open
  if (isOpened && useLivePreviewPace.getState().steppedAside) void tryLivePreviewAgain()
}

/** Whether the main process agreed. The store changes only when it reports the new pace. */
export async function tryLivePreviewAgain(): Promise<boolean> {
  const { sessionId } = useLivePreviewPace.getState()
  if (!sessionId) return false
  try {
    return (await desktop.offline.streaming.setPreviewLive({ sessionId, live: true })).ok
  } catch (error) {
    console.warn('[live-preview] could not show the live preview again:', error)
    return false
  }
}
