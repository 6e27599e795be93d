/** Which captures of the computer's sound suit this computer, and in which order. */
import type { CaptureCandidate, NativePlan } from '@bridge/namespaces/native-system-audio'
import type { Platform } from '@shared/launch-values'

interface Computer {
  platform: Platform
  osRelease: string
  mode: NativePlan['mode']
  gpuCompositing: string | null
}

/** The first version of Windows that can leave out the sound of one process. */
const PROCESS_LOOPBACK_MIN_BUILD = 20_348

const MODES: readonly NativePlan['mode'][] = ['fallback', 'chromium', 'process', 'communications', 'auto']

const OTHER_PROCESSES = { kind: 'process-exclude' } as const
const DEFAULT_OUTPUT = { kind: 'endpoint', role: 'console', skipIfConsole: false } as const
const OUTPUT_FOR_CALLS = { kind: 'endpoint', role: 'communications', skipIfConsole: false } as const

/** A misspelt mode never switches the helper on. */
export function resolveSystemAudioMode(setting: string | null, fromEnvironment = ''): NativePlan['mode'] {
  const asked = (fromEnvironment.trim() || setting?.trim() || 'fallback').toLowerCase()
  return MODES.find((mode) => mode === asked) ?? 'chromium'
}

export function windowsBuildFromRelease(osRelease: string): number | null {
  const build = osRelease.match(/^10\.0\.(\d+)$/)?.[1]
  return build === undefined ? null : Number(build)
}

export function planSystemAudioCapture({ platform, osRelease, mode, gpuCompositing }: Computer): NativePlan {
  const windowsBuild = platform === 'win32' ? windowsBuildFromRelease(osRelease) : null
  const plan = (reason: string, candidates: CaptureCandidate[], primary: NativePlan['primary'] = 'native') => ({
    mode,
    candidates,
    primary: candidates.length > 0 ? primary : 'chromium',
    reason,
    windowsBuild,
    gpuCompositing,
  })
  if (platform !== 'win32') return plan('not_windows', [])

  const isRecent = windowsBuild !== null && windowsBuild >= PROCESS_LOOPBACK_MIN_BUILD
  const processes = isRecent ? [OTHER_PROCESSES] : []
  switch (mode) {
    case 'chromium':
      return plan('setting_off', [])
    case 'process':
      return plan(isRecent ? 'process_only' : 'windows_too_old', processes)
    case 'communications':
      return plan('communications_only', [OUTPUT_FOR_CALLS])
    case 'auto':
      return plan(isRecent ? 'auto' : 'auto_windows_too_old', [
        ...processes,
        { ...OUTPUT_FOR_CALLS, skipIfConsole: true },
      ])
    case 'fallback': {
      // The browser's loopback needs the graphics card.
      const isSoftware = gpuCompositing !== null && !gpuCompositing.startsWith('enabled')
      const candidates = [...processes, DEFAULT_OUTPUT]
      return isSoftware ? plan('gpu_software', candidates) : plan('fallback', candidates, 'chromium')
    }
  }
}
