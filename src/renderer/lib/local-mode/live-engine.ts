/** Whether this computer can transcribe a recording while it is spoken, and with which model. */
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { readDesktopSettings, useDesktopSettingsStore } from '@renderer/lib/settings'
import { isStaffRole } from '@shared/cloud/account'
import { isDownloadUnderWay, type OfflineModelStateRow } from '@shared/models/model-state'
import {
  explicitLanguageCode,
  isGeneralSpeechModelId,
  isStreamingAsrModelId,
  KROKO_LIVE_SETTING_KEY,
  krokoLiveEnabled,
  streamingAsrLanguage,
} from '@shared/models/speech-models'
import type { StoredSettings } from '@shared/settings'
import { refreshEngine, useEngineStore } from './engine'
import { useModelStatesStore } from './model-states'
import { useOfflineReadiness } from './readiness'
import { resolveLiveSttModel } from './speech-model'

export interface LiveEngineSettings {
  liveSttModelId?: string
  batchSttModelId?: string
  /** Smallest model first. */
  modelStates: [modelId: string, row: Pick<OfflineModelStateRow, 'state'>][]
  streamingAllowed?: boolean
}

export type NotReady =
  | { engine: 'not-ready'; reason: 'no-engine' | 'no-model' | 'downloading' }
  | { engine: 'not-ready'; reason: 'redownload'; modelId: string }

export type LiveEngineDecision = { engine: 'local'; sttModelId: string } | NotReady

interface LiveEngineInput extends LiveEngineSettings {
  isEngineInstalled: boolean
  language: string
}

/** For a start that is set to this computer. It never answers with the cloud: only the person may choose that. */
export function decideLiveEngine(input: LiveEngineInput): LiveEngineDecision {
  const { modelStates, batchSttModelId } = input
  const liveSttModelId = mayRunLive(input) ? input.liveSttModelId : undefined
  if (modelStates.some(([id, { state }]) => id === liveSttModelId && state === 'failed') && liveSttModelId) {
    return { engine: 'not-ready', reason: 'redownload', modelId: liveSttModelId }
  }

  const readyIds = modelStates.filter(([, { state }]) => state === 'ready').map(([id]) => id)
  const { modelId } = resolveLiveSttModel({ liveSttModelId, batchSttModelId, readyIds })
  if (!modelId) {
    const isComing = modelStates.some(([id, { state }]) => isGeneralSpeechModelId(id) && isDownloadUnderWay(state))
    return { engine: 'not-ready', reason: isComing ? 'downloading' : 'no-model' }
  }
  // The streaming models bring their own runtime.
  if (!input.isEngineInstalled && !isStreamingAsrModelId(modelId)) return { engine: 'not-ready', reason: 'no-engine' }
  return { engine: 'local', sttModelId: modelId }
}

/** Asks the main process, since another window may have changed something. What can't be read keeps its fallback. */
export async function readLiveEngineSettingsNow(fallback: LiveEngineSettings): Promise<LiveEngineSettings> {
  const [stored, rows] = await Promise.all([
    readDesktopSettings().catch(logFailure('[LiveEngine] settings not read:')),
    desktop.offline.models.listStates().catch(logFailure('[LiveEngine] model states not read:')),
  ])
  const fresh = stored && liveChoices(stored, useAuthStore.getState().userProfile?.role)
  return {
    liveSttModelId: fresh?.liveSttModelId || fallback.liveSttModelId,
    batchSttModelId: fresh?.batchSttModelId || fallback.batchSttModelId,
    streamingAllowed: fresh?.streamingAllowed ?? fallback.streamingAllowed ?? false,
    modelStates: rows?.map((row) => [row.model_id, row]) ?? fallback.modelStates,
  }
}

/** The decision at the moment of a start. `narrow` leaves out models that the caller can't use. */
export async function decideLiveEngineNow(
  language: string,
  narrow = (settings: LiveEngineSettings) => settings,
): Promise<LiveEngineDecision> {
  const { liveSttModelId, batchSttModelId } = liveChoices(useDesktopSettingsStore.getState().values)
  const modelStates = Object.entries(useModelStatesStore.getState().states)
  const [settings] = await Promise.all([
    readLiveEngineSettingsNow({ liveSttModelId, batchSttModelId, modelStates }),
    useEngineStore.getState().installed || refreshEngine(),
  ])
  return decideLiveEngine({ ...narrow(settings), language, isEngineInstalled: useEngineStore.getState().installed })
}

/** What a start would decide, for the screens that say so beforehand. Null until it is known. */
export function useLiveEngineDecision(language: string): LiveEngineDecision | null {
  const readiness = useOfflineReadiness()
  const { values, isLoaded } = useDesktopSettingsStore()
  const modelStates = Object.entries(useModelStatesStore((models) => models.states))
  const role = useAuthStore((auth) => auth.userProfile?.role)
  if (!readiness.loaded || !isLoaded) return null
  return decideLiveEngine({ ...liveChoices(values, role), modelStates, language, isEngineInstalled: readiness.engine })
}

function liveChoices(stored: StoredSettings, role?: string) {
  return {
    liveSttModelId: stored.offline_meeting_stt_model,
    batchSttModelId: stored.offline_default_stt_model,
    streamingAllowed: isStaffRole(role) && krokoLiveEnabled(stored[KROKO_LIVE_SETTING_KEY]),
  }
}

/** A streaming model knows one language. */
function mayRunLive({ liveSttModelId = '', streamingAllowed = false, language }: LiveEngineInput): boolean {
  if (!isStreamingAsrModelId(liveSttModelId)) return true
  return streamingAllowed && streamingAsrLanguage(liveSttModelId) === explicitLanguageCode(language)
}
