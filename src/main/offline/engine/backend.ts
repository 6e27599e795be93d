/** The back end that whisper really ran on: a build for a graphics card falls back to the processor in silence. */
import { deleteSetting } from '@main/database/settings'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { changeSetting } from '@main/settings'
import { createLogger } from '@node/log'
import type { WhisperBackend } from '@node/speech/backend'

const log = createLogger('whisper-backend-active')

const CPU_NOTE = ' -- GPU build running on CPU (silent-CPU-fallback shape, whisper.cpp #2857)'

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

/** After an install: how the build before it ran says nothing about the new one. Never throws. */
export function clearWhisperBackendActive(): void {
  try {
    deleteSetting('whisper_backend_active')
    deleteSetting('whisper_live_decode_mode')
  } catch (error) {
    log.warn('failed to clear whisper_backend_active:', error)
  }
}
