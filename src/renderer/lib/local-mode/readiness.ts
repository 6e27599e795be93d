/** Whether this computer can transcribe by itself. */
import { isDownloadUnderWay } from '@shared/models/model-state'
import { isGeneralSpeechModelId } from '@shared/models/speech-models'
import { useEffect } from 'react'
import { refreshEngine, useEngineStore } from './engine'
import { percentOf, readyModelIds, refreshModelStates, useModelStatesStore, wholePercent } from './model-states'

export interface ReadinessSummary {
  /** `ready` takes the engine and a speech model: speaker and language models alone transcribe nothing. */
  overall: 'ready' | 'setup-needed'
  /** Also true while the engine, which comes before them, is being installed. */
  modelsDownloading: boolean
  /** Of the running model download; null until its size is known. */
  downloadProgressPercent: number | null
}

export interface OfflineReadiness extends ReadinessSummary {
  /** The speech engine is installed and starts. */
  engine: boolean
  anyModelReady: boolean
  bridgeAvailable: boolean
  /** False until the first answer: until then `setup-needed` only means "not known". */
  loaded: boolean
  refresh(): Promise<void>
}

export type LocalModeHero = { kind: 'ready' } | { kind: 'downloading'; percent: number | null } | { kind: 'setup' }

/** Follows installations and downloads by itself. */
export function useOfflineReadiness(): OfflineReadiness {
  useEffect(() => void refreshOfflineReadiness(), [])
  const engine = useEngineStore()
  const models = useModelStatesStore()
  const ready = readyModelIds(models.states)
  const downloading = Object.values(models.states).find(({ state }) => isDownloadUnderWay(state))?.model_id
  return {
    engine: engine.installed,
    anyModelReady: ready.length > 0,
    overall: canTranscribe(engine, models) ? 'ready' : 'setup-needed',
    modelsDownloading: Boolean(downloading || models.active || engine.installing),
    downloadProgressPercent: downloading ? percentOf(downloading, models) : null,
    bridgeAvailable: models.bridgeAvailable,
    loaded: engine.loaded && models.loaded,
    refresh: refreshOfflineReadiness,
  }
}

function canTranscribe({ installed } = useEngineStore.getState(), { states } = useModelStatesStore.getState()) {
  return installed && readyModelIds(states).some(isGeneralSpeechModelId)
}

/** For a start, which may come before the first answer. Never rejects. */
export async function canTranscribeNow(): Promise<boolean> {
  if (!canTranscribe()) await refreshOfflineReadiness()
  return canTranscribe()
}

/** Never rejects. */
export async function refreshOfflineReadiness(): Promise<void> {
  await Promise.all([refreshEngine(), refreshModelStates()])
}

export function localModeHero({
  overall,
  modelsDownloading,
  downloadProgressPercent,
}: ReadinessSummary): LocalModeHero {
  if (overall === 'ready') return { kind: 'ready' }
  return modelsDownloading ? { kind: 'downloading', percent: wholePercent(downloadProgressPercent) } : { kind: 'setup' }
}
