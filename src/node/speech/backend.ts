import type { SettingValue } from '@shared/settings'

export type WhisperBackend = SettingValue<'whisper_backend_active'>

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

function backendOfDevice(device: string): WhisperBackend {
  const name = device.replace(/\d+$/, '')
  if (name === 'mtl' || name === 'metal') return 'metal'
  return name === 'cuda' || name === 'vulkan' ? name : 'unknown'
}
