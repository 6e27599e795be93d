/** The back end that whisper really ran on: a build for a graphics card falls back to the processor in silence. */
import { deleteSetting } from '@main/database/settings'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { changeSetting } from '@main/settings'
import { createLogger } from '@node/log'
import type { SettingValue } from '@shared/settings'

export type WhisperBackend = SettingValue<'whisper_backend_active'>

const log = createLogger('whisper-backend-active')

const CPU_NOTE = ' -- GPU build running on CPU (silent-CPU-fallback shape, whisper.cpp #2857)'

/** Reads the start-up output of `whisper-cli` or `whisper-server`. */
export function parseWhisperBackendFromBanner(banner: string): WhisperBackend {
  const text = banner.toLowerCase()
  const verdict = text.match(/whisper_backend_init_gpu:\s*(?:no gpu found|using (\S+) backend)/)
  if (verdict) return verdict[1] ? backendOfDevice(verdict[1]) : 'cpu'
  // The mere word is not enough: a processor build lists "CUDA = 0" among its capabilities.
  if (/ggml_cuda_init|using cuda|cuda backend|cuda device|found \d+ cuda/.test(text)) return 'cuda'
  if (/ggml_vulkan|using vulkan|vulkan backend|vulkan device|found \d+ vulkan|vulkan0/.test(text)) return 'vulkan'
  return /system_info|whisper_init|backend/.test(text) ? 'cpu' : 'unknown'
}

/** The one writer of `whisper_backend_active`. Never throws. */
export function recordWhisperBackendActive(backend: WhisperBackend, source: string): void {
  const entry = `whisper_backend_active=${backend} (source=${source})`
  try {
    changeSetting('whisper_backend_active', backend)
  } catch (error) {
    log.warn(`failed to persist ${entry}:`, error)
  }
  log.info(backend === 'cpu' ? entry + CPU_NOTE : entry)
  addBreadcrumb({
    category: 'live_whisper',
    message: 'whisper_backend_active_recorded',
    level: backend === 'cpu' ? 'warning' : 'info',
    data: { backend, source },
  })
}

/** After an install, so that the next run records the back end of the new build. Never throws. */
export function clearWhisperBackendActive(): void {
  try {
    deleteSetting('whisper_backend_active')
  } catch (error) {
    log.warn('failed to clear whisper_backend_active:', error)
  }
}

function backendOfDevice(device: string): WhisperBackend {
  const name = device.replace(/\d+$/, '')
  if (name === 'mtl' || name === 'metal') return 'metal'
  return name === 'cuda' || name === 'vulkan' ? name : 'unknown'
}
