/*
 * Judges whether hardware video encoding is fit for recording, from the GPU feature status that
 * the shell reports. The reading is limited in time, and a failed or late one becomes an ordinary
 * unhealthy verdict with a reason. The verdict is then completed with the renderer's name and, in
 * unpackaged runs, a debugging switch. Nothing is cached here, so each call reads the status
 * again.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { GpuCaptureHealth } from '@bridge/namespaces/system'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'
import type { GpuInfo } from '@shell/api'

const log = createLogger('GpuCaptureHealth')

const GPU_INFO_TIMEOUT_MS = 5 * SECOND
const ENABLED_STATUSES = ['enabled', 'enabled_on', 'enabled_readback', 'enabled_force']
const ABSENT = '(absent)'

/** Whether this computer's hardware video encoding can be trusted. Never rejects. */
export async function readGpuCaptureHealth(): Promise<GpuCaptureHealth> {
  const { app, windows } = getShell()
  // Taken before the wait for the GPU information, so a window that opens meanwhile does not make
  // the reading count as one made with a window.
  const hasWindow = windows.all().length > 0
  const info = await readGpuInfo()
  // A failed read passes an empty status, which the derivation turns into `unavailable`.
  const health = deriveGpuCaptureHealth(info?.featureStatus ?? {}, hasWindow)
  const renderer = info?.auxAttributes.glRenderer
  if (hasWindow && typeof renderer === 'string' && renderer) health.glRenderer = renderer
  log.info(
    `healthy=${health.healthy} reason=${health.reason} video_encode=${health.videoEncode || ABSENT}`,
    `glStatus=${health.glStatus ?? ABSENT} glRenderer=${health.glRenderer ?? ABSENT} sampledWithWindow=${hasWindow}`,
  )
  if (resolveDebugForceEncoderBlack(app.isPackaged, process.env)) health.debugForceEncoderBlack = true
  return health
}

export async function readGpuInfo(): Promise<GpuInfo | null> {
  try {
    // The race does not cancel the slower read; its late result is dropped. `ref: false` keeps the
    // timer from holding the process open after the read has won.
    const info = await Promise.race([getShell().app.getGpuInfo(), delay(GPU_INFO_TIMEOUT_MS, null, { ref: false })])
    if (!info) log.warn('the GPU information timed out; it is read again on the next capture')
    return info
  } catch (error) {
    log.warn('the GPU information could not be read:', error)
    return null
  }
}

function deriveGpuCaptureHealth(status: GpuInfo['featureStatus'], sampledWithWindow: boolean): GpuCaptureHealth {
  const { video_encode: videoEncode = '', webgl, opengl } = status
  const unhealthy = { healthy: false, videoEncode, sampledWithWindow }
  // Tested before the window, so an empty status reads `unavailable` even when no window was open
  // either.
  if (Object.keys(status).length === 0) return { ...unhealthy, reason: 'unavailable' }
  if (!sampledWithWindow) return { ...unhealthy, reason: 'no-window' }

  const glStatus = `webgl=${webgl || ABSENT} opengl=${opengl || ABSENT}`
  // Only a status that is present and not enabled counts as disabled. With `webgl` absent and
  // `opengl` at `disabled_off` this is true; with both absent it is false.
  const isGlDisabled = [webgl, opengl].some((each) => each && !isEnabledStatus(each))
  if (!isEnabledStatus(videoEncode)) {
    return { ...unhealthy, reason: isGlDisabled ? 'gl-none' : 'video-encode-disabled', glStatus }
  }
  // A disabled GL stack alone changes nothing in the verdict. It names the reason only when the
  // encoder is not enabled either.
  if (isGlDisabled) {
    log.warn(
      `video_encode is enabled but the GL stack reports disabled (${glStatus}). Treating the GPU as HEALTHY -- video_encode is authoritative. Recorded for telemetry; the encoder-output probe is the backstop.`,
    )
  }
  return { healthy: true, reason: 'healthy', videoEncode, glStatus, sampledWithWindow }
}

function isEnabledStatus(status: string): boolean {
  return ENABLED_STATUSES.includes(status)
}

function resolveDebugForceEncoderBlack(isPackaged: boolean, environment: NodeJS.ProcessEnv): boolean {
  // Only the exact value `1` turns the switch on, and a packaged application ignores it.
  if (isPackaged || environment.QUORVEL_FORCE_MAC_ENCODER_BLACK !== '1') return false
  log.warn(
    'QUORVEL_FORCE_MAC_ENCODER_BLACK=1 on an UNPACKAGED build -- the macOS encoder-output probe will report BLACK on its next verdict and the software-canvas swap will fire. This is a TEST HOOK; unset it for normal use.',
  )
  return true
}
