import { stat } from 'node:fs/promises'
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

/** After the figures that whisper.cpp publishes. */
const MEMORY_PER_MODEL_BYTE = 1.2
const DECODE_BYTES = 350 * 2 ** 20

export const BEAM = { fast: 1, quality: 5 }

/** How hard whisper works on a file, and with how much of the computer. */
export interface DecodeTuning {
  threads: DecodeThreads
  /** How many parts of the file are decoded side by side. */
  processors: number
  beam: number
  extraArgs: string[]
}

export async function resolveDecodeTuning(
  hardware: DecodeHardware,
  durationSec: Seconds,
  modelPath: string,
): Promise<DecodeTuning> {
  const machine = await hardware.describeMachine()
  const settings = readTuningSettings(getSetting)
  const isGpuBuild = getInstalledEngineBackendKind() === 'gpu'
  const threads = resolveCpuThreads(machine, settings)
  const gpuBackend = whisperOnGraphicsCard(isGpuBuild)
  const processors = resolveWhisperProcessors(machine, settings, durationSec, { gpuBackend })
  for (const { warning } of [threads, processors]) if (warning) log.warn(warning)
  const isCountFixed = processors.source === 'manual' || processors.value === 1
  const mostAtOnce = isCountFixed ? processors.value : await countProgramsThatFit(hardware, modelPath)
  const { fastMode } = resolveFastModeSetting(getSetting('offline_fast_mode'), computeFastModeDefault(isGpuBuild))
  return {
    threads: new DecodeThreads(threads, hardware, gpuBackend),
    // Each part takes a thread, and a limit on threads is the person's wish.
    processors: Math.min(processors.value, threads.value, mostAtOnce),
    beam: fastMode ? BEAM.fast : BEAM.quality,
    extraArgs: resolveWhisperSpeedMode(settings).extraArgs,
  }
}

/**
 * Each part of a file is decoded by a program that loads the model for itself. Half of the free memory is left alone. On
 * a full computer four programs are no faster than one.
 */
async function countProgramsThatFit(hardware: DecodeHardware, modelPath: string): Promise<number> {
  const modelBytes = await stat(modelPath).then(
    ({ size }) => size,
    () => 0,
  )
  const neededBytes = modelBytes * MEMORY_PER_MODEL_BYTE + DECODE_BYTES
  const mostInMemory = Math.floor(hardware.getFreeMemoryBytes() / 2 / neededBytes)
  return Math.max(1, Math.min(mostInMemory, Math.round(await hardware.measureFreeCores())))
}
