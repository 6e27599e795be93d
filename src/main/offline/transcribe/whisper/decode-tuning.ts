import { getSetting } from '@main/database/settings'
import { getInstalledEngineBackendKind } from '@main/offline/engine/meta'
import { computeFastModeDefault, whisperOnGraphicsCard } from '@main/offline/hardware/fast-mode-default'
import { createLogger } from '@node/log'
import { resolveFastModeSetting } from '@shared/models/fast-mode'
import {
  readTuningSettings,
  resolveCpuThreads,
  resolveWhisperProcessors,
  resolveWhisperSpeedMode,
} from '@shared/models/tuning'
import type { Seconds } from '@shared/time/durations'
import { type DecodeHardware, DecodeThreads } from './decode-threads'

const log = createLogger('whisper-cli')

export const BEAM = { fast: 1, quality: 5 }

/** How hard whisper works on a file, and with how much of the computer. */
export interface DecodeTuning {
  threads: DecodeThreads
  /** How many parts of the file are decoded side by side. */
  processors: number
  beam: number
  extraArgs: string[]
}

export async function resolveDecodeTuning(hardware: DecodeHardware, durationSec: Seconds): Promise<DecodeTuning> {
  const machine = await hardware.describeMachine()
  const settings = readTuningSettings(getSetting)
  const isGpuBuild = getInstalledEngineBackendKind() === 'gpu'
  const threads = resolveCpuThreads(machine, settings)
  const gpuBackend = whisperOnGraphicsCard(isGpuBuild)
  const processors = resolveWhisperProcessors(machine, settings, durationSec, { gpuBackend })
  for (const { warning } of [threads, processors]) if (warning) log.warn(warning)
  const { fastMode } = resolveFastModeSetting(getSetting('offline_fast_mode'), computeFastModeDefault(isGpuBuild))
  return {
    threads: new DecodeThreads(threads, hardware, gpuBackend),
    // Each part takes a thread, and a limit on threads is the person's wish.
    processors: Math.min(processors.value, threads.value),
    beam: fastMode ? BEAM.fast : BEAM.quality,
    extraArgs: resolveWhisperSpeedMode(settings).extraArgs,
  }
}
