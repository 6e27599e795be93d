/*
 * Tells whether a preview may start, and with which speech model, or else why not.
 * decidePreviewStart asks for sound, setting, model and a free engine in that order, and the first
 * "no" is the reason given. It asks through PreviewStartDeps, which previewStartDeps fills with
 * the real sources for one language.
 */
import { isUnserved } from '@renderer/lib/desktop'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { decideLiveEngineNow } from '@renderer/lib/local-mode/live-engine'
import { readDesktopSettings } from '@renderer/lib/settings'
import type { StoredSettings } from '@shared/settings'

export type PreviewRefusal = 'no-audio' | 'no-bridge' | 'setting-off' | 'not-ready' | 'engine-busy'
type PreviewDecision = { ok: true; sttModelId: string } | { ok: false; reason: PreviewRefusal }

export interface PreviewStartDeps {
  readSettings(): Promise<StoredSettings>
  /** Null when this computer can't transcribe live. */
  resolveModel(): Promise<string | null>
  /** A recording that needs its words comes before a preview. */
  engineBusy(): boolean
}

export function previewStartDeps(language: string): PreviewStartDeps {
  return {
    readSettings: readDesktopSettings,
    async resolveModel() {
      const decision = await decideLiveEngineNow(language)
      return decision.engine === 'local' ? decision.sttModelId : null
    },
    // In these three states nothing is being recorded there. Every other state, a pause too,
    // counts as busy.
    engineBusy: () => !['idle', 'complete', 'error'].includes(offlineRecordingManager.getState().status),
  }
}

export async function decidePreviewStart(stream: MediaStream | null, deps: PreviewStartDeps): Promise<PreviewDecision> {
  if (!stream?.getAudioTracks().length) return refuse('no-audio')
  try {
    if (readLivePreviewMode(await deps.readSettings()) === 'off') return refuse('setting-off')
    const sttModelId = await deps.resolveModel()
    if (!sttModelId) return refuse('not-ready')
    // Asked last and without an await after it, so the answer is still fresh when the decision is
    // returned.
    return deps.engineBusy() ? refuse('engine-busy') : { ok: true, sttModelId }
  } catch (error) {
    // A rejection from the settings or from the model lands here, so the caller gets a reason
    // instead of an error.
    if (isUnserved(error)) return refuse('no-bridge')
    console.warn('[ScreenPreview] could not tell whether it may start:', error)
    return refuse('not-ready')
  }
}

/** Any other value than "off", also none, lets the preview start. */
export function readLivePreviewMode({ local_live_preview: mode }: StoredSettings): 'on' | 'off' {
  return mode === 'off' ? 'off' : 'on'
}

function refuse(reason: PreviewRefusal): PreviewDecision {
  return { ok: false, reason }
}
