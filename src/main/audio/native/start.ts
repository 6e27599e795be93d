import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { release } from 'node:os'
import { join } from 'node:path'
import { type NativePlan, nativeSystemAudio } from '@bridge/namespaces/native-system-audio'
import * as schemas from '@bridge/schemas/native-system-audio'
import { getSetting } from '@main/database/settings'
import { combineStops, type Stop } from '@main/lifecycle'
import { readGpuInfo } from '@main/recording/capture/gpu-health'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { AppError } from '@shared/errors'
import { NativeCaptures } from './captures'
import { helperArgs, helperCommandLine } from './helper-program'
import { planSystemAudioCapture, resolveSystemAudioMode } from './plan'

interface Needs {
  osRelease?: string
  environment?: NodeJS.ProcessEnv
  startProgram?(args: string[]): ReturnType<typeof startPowerShell>
}

/** Captures the computer's sound on Windows, where the browser's own loopback is not to be relied on. */
export function startNativeSystemAudio({
  osRelease = release(),
  environment = process.env,
  startProgram = startPowerShell,
}: Needs = {}): Stop {
  const { app } = getShell()
  const captures = new NativeCaptures()
  const sourcePath = join(app.getFolder('resources'), 'SystemAudioCapture.cs')

  async function getSystemAudioPlan(): Promise<NativePlan> {
    const { platform } = app
    const mode = resolveSystemAudioMode(getSetting('system_audio_capture'), environment.QUORVEL_SYSTEM_AUDIO)
    const gpu = platform === 'win32' ? await readGpuInfo() : null
    const gpuCompositing = gpu?.featureStatus.gpu_compositing || null
    const plan = planSystemAudioCapture({ platform, osRelease, mode, gpuCompositing })
    return plan.candidates.length === 0 || existsSync(sourcePath)
      ? plan
      : { ...plan, candidates: [], primary: 'chromium', reason: 'helper_missing' }
  }

  return combineStops(
    serve(nativeSystemAudio, {
      getPlan: getSystemAudioPlan,
      start: {
        args: [schemas.candidate],
        run(page, candidate) {
          if (app.platform !== 'win32') throw new AppError('NOT_SUPPORTED', 'Only Windows has this capture')
          return captures.start(page, startProgram(helperCommandLine(sourcePath, helperArgs(candidate, process.pid))))
        },
      },
      stop: { args: [schemas.captureId], run: (_, id) => captures.stopNativeCapture(id), refuse: () => false },
      releaseOwner: (page) => captures.releaseOwner(page),
    }),
    () => captures.stopAll(),
  )
}

function startPowerShell(args: string[]) {
  return spawn('powershell.exe', args, { windowsHide: true })
}
