/** Connects the live engines to this application's settings, folders and reports. */

import { availableParallelism } from 'node:os'
import { getSetting } from '@main/database/settings'
import { recordWhisperBackendActive } from '@main/offline/engine/backend'
import { getServerBinaryPath } from '@main/offline/engine/paths'
import { runEngineProgram } from '@main/offline/engine/run-engine'
import { createLogger } from '@node/log'
import type { WarmServerOptions } from '@node/speech/server/warm-server'
import { DTW_SETTING_KEY, decideDtw } from '@node/speech/words/dtw'
import { readTuningSettings, resolveCpuThreads } from '@shared/models/tuning'
import type { LiveDecoderNeeds } from './needs'
import { reportWhisperServerExit } from './server-exit'

const log = createLogger('live-dtw')

/**
 * Reads the settings anew at each call. The thread count is fixed at that moment, while the
 * timeout is handed over as a function and can be read again later.
 */
export function readWarmServerOptions({ llm }: LiveDecoderNeeds): WarmServerOptions {
  return {
    serverPath: getServerBinaryPath(),
    run: runEngineProgram,
    threadCount: readChosenThreadCount(),
    readTimeoutSetting,
    onReady: (backend) => recordWhisperBackendActive(backend, 'live-server'),
    onExit: (info) => reportWhisperServerExit(info, llm),
  }
}

export function readTimeoutSetting(): string | null | undefined {
  return getSetting('local_decode_timeout_sec')
}

/**
 * Logs the reason for the decision along with the preset, if there is one. Null means that no
 * preset was chosen for this model.
 */
export function chooseDtwPreset(modelPath: string): string | null {
  const { preset, reason } = decideDtw(getSetting(DTW_SETTING_KEY), modelPath)
  // The only warning is for this case, where the person asked for something that the model can't
  // give.
  if (reason === 'model-unmapped') log.warn('exact word times are on, but this model has no preset for them')
  else log.info(`${reason}${preset ? ` (${preset})` : ''}`)
  return preset
}

/** The limit on threads that the person set, if any. */
function readChosenThreadCount(): number | undefined {
  // Node reports no number of physical cores, so one number serves for both. An automatic result
  // based on it is thrown away below, and undefined is returned in its place.
  const cores = availableParallelism()
  const threads = resolveCpuThreads({ logicalCores: cores, physicalCores: cores }, readTuningSettings(getSetting))
  return threads.source === 'manual' ? threads.value : undefined
}
