import { getSetting } from '@main/database/settings'
import { getInstalledEngineBackendKind } from '@main/offline/engine/meta'
import { computeFastModeDefault, whisperOnGraphicsCard } from '@main/offline/hardware/fast-mode-default'
import { createLogger } from '@node/log'
import { resolveFastModeSetting } from '@shared/models/fast-mode'
import {
  type Machine,
  readTuningSettings,
  resolveCpuThreads,
  resolveWhisperProcessors,
  resolveWhisperSpeedMode,
} from '@shared/models/tuning'
import type { Seconds } from '@shared/time/durations'

const log = createLogger('whisper-cli')

export const BEAM = { fast: 1, quality: 5 }

/** How hard whisper works on a file, and with how much of the computer. */
export interface DecodeTuning {
  threads: number
  /** How many parts of the file are decoded side by side. */
  processors: number
  beam: number
  extraArgs: string[]
}

export function resolveDecodeTuning(machine: Machine, durationSec: Seconds): DecodeTuning {
  const settings = readTuningSettings(getSetting)
  const isGpuBuild = getInstalledEngineBackendKind() === 'gpu'
  const threads = resolveCpuThreads(machine, settings)
  const processors = resolveWhisperProcessors(machine, settings, durationSec, {
    gpuBackend: whisperOnGraphicsCard(isGpuBuild),
  })
  for (const { warning } of [threads, processors]) if (warning) log.warn(warning)
  const { fastMode } = resolveFastModeSetting(getSetting('offline_fast_mode'), computeFastModeDefault(isGpuBuild))
  return {
    threads: threads.value,
    // Each part takes a thread, and a limit on threads is the person's wish.
    processors: Math.min(processors.value, threads.value),
    beam: fastMode ? BEAM.fast : BEAM.quality,
    extraArgs: resolveWhisperSpeedMode(settings).extraArgs,
  }
}
