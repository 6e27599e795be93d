import { offlineGpu } from '@bridge/namespaces/offline/gpu'
import { llmRuntime } from '@bridge/namespaces/offline/transcribe'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import type { GpuCapabilityReport, NvidiaAccelerationStatus } from '@shared/models/gpu'
import { GPU_REASONS } from '@shared/models/gpu-texts'
import type { EffectiveBackendSnapshot } from '@shared/models/language-model'
import { HOUR } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { resolveCudaOptionState } from './cuda-option'
import { GraphicsCard } from './GraphicsCard'
import { NvidiaAccelerationCard } from './NvidiaAccelerationCard'

const expectText = (text: string) => expect.element(page.getByText(text)).toBeVisible()
const no = (reason: string) => ({ available: false, reason, installable: false })

const PROCESSOR_ONLY: GpuCapabilityReport = {
  platform: 'linux',
  gpus: [],
  backends: {
    cuda: {
      ...no(GPU_REASONS.gpuCudaNoToolkit),
      installable: true,
      downloadUrl: 'https://nvidia.test/',
      estimatedDownloadMb: 3000,
    },
    vulkan: no(GPU_REASONS.gpuVulkanNoDevices),
    metal: no(GPU_REASONS.gpuMetalOther),
    cpu: { ...no(GPU_REASONS.gpuCpuAlways), available: true },
  },
  recommendedBackend: 'cpu',
  recommendation: '',
  recommendationId: 'cpu-only',
  actionItems: [],
}

const SNAPSHOT: EffectiveBackendSnapshot = {
  settingBackend: 'auto',
  effectiveBackend: 'vulkan',
  deviceNames: ['RX 7900'],
  gpuLayers: 36,
  vramSource: 'none',
  capturedAt: 0,
}

test('without a card it says so, offers what helps, and shows the refusal of a measurement', async () => {
  fakeDesktop.handle(offlineGpu.probe, () => PROCESSOR_ONLY)
  fakeDesktop.handle(llmRuntime.llmEffectiveBackend, () => ({ ok: false, code: 'not_loaded' }) as const)
  fakeDesktop.handle(offlineGpu.executeAction, () => ({ ok: false, code: 'busy', message: 'This has to wait.' }))
  render(<GraphicsCard />)
  await expectText('No graphics card was found.')
  await expectText('has not run since Quorvel started')
  await expect
    .element(page.getByRole('link', { name: /download page/ }))
    .toHaveAttribute('href', 'https://nvidia.test/')
  await page.getByRole('button', { name: 'Measure' }).click()
  await expectText('This has to wait.')
  expect(fakeDesktop.callsOf(offlineGpu.executeAction)).toEqual([[{ kind: 'probe-backends' }]])
})

test.each<[string, Partial<EffectiveBackendSnapshot>]>([
  ['Vulkan on RX 7900, 36 layers', {}],
  ['Vulkan on RX 7900 (24 GB), 36 layers', { vramMbDetected: 24_576 }],
  ['Loaded 2 hours ago', { capturedAt: Date.now() - 2.5 * HOUR }],
  ['did not fit on it', { gpuLayers: 0 }],
  ['Not the way that was chosen: no CUDA', { settingBackend: 'cuda', mismatchReason: 'no CUDA' }],
  ['Answers take longer', { effectiveBackend: 'cpu' }],
])('where the model ran: %s', async (text, change) => {
  fakeDesktop.handle(offlineGpu.probe, () => ({ ...PROCESSOR_ONLY, recommendedBackend: 'vulkan' }) as const)
  fakeDesktop.handle(
    llmRuntime.llmEffectiveBackend,
    () => ({ ok: true, snapshot: { ...SNAPSHOT, ...change } }) as const,
  )
  render(<GraphicsCard />)
  await expectText(text)
  // The download is only offered where no graphics card works yet.
  expect(page.getByRole('link').elements()).toEqual([])
})

test.each<[text: string, values: Record<string, string>, isWarning: boolean]>([
  ['The language model has not run since Quorvel started.', {}, false],
  ['Vulkan', { qwen3_backend_picked: 'vulkan' }, false],
  ['The processor.', { qwen3_backend_picked: 'cpu-fallback-no-devices' }, true],
  ['The processor.', { qwen3_backend_picked: 'cpu', qwen3_gpu_backend: 'cpu' }, false],
])('after a restart it says "%s" with %o', async (shown, values, isWarning) => {
  useDesktopSettingsStore.setState({ values })
  onTestFinished(() => useDesktopSettingsStore.setState({ values: {} }))
  const gpus = [{ name: 'RX 7900', vendor: 'amd' }]
  fakeDesktop.handle(offlineGpu.probe, () => ({ ...PROCESSOR_ONLY, gpus }) as GpuCapabilityReport)
  fakeDesktop.handle(llmRuntime.llmEffectiveBackend, () => ({ ok: false, code: 'not_loaded' }) as const)
  render(<GraphicsCard />)
  await expectText('RX 7900')
  const lastLoad = page.getByText('Last used').element().nextElementSibling?.querySelector('p')
  expect(lastLoad?.textContent).toMatch(shown)
  expect(Boolean(lastLoad?.querySelector('.text-warn'))).toBe(isWarning)
})

test('a driver that does not answer leaves the choice of the processor', async () => {
  fakeDesktop.handle(offlineGpu.probe, () => Promise.reject(new Error('The driver hangs.')))
  fakeDesktop.handle(offlineGpu.executeAction, () => ({ ok: true, code: 'set', message: 'persisted' }))
  render(<GraphicsCard />)
  await expectText('The driver hangs.')
  await page.getByRole('combobox', { name: 'Runs on' }).click()
  await page.getByRole('option', { name: 'Processor only' }).click()
  await expectText('The next summary or answer uses it.')
  expect(fakeDesktop.callsOf(offlineGpu.executeAction)).toEqual([[{ kind: 'install-backend', backend: 'cpu' }]])
})

test('the NVIDIA card follows the install from the offer to the end', async () => {
  const offered: NvidiaAccelerationStatus = {
    platformSupported: true,
    offer: { kind: 'available', downloadBytes: 5e8, extractedBytes: 1e9, driverVersion: '581' },
    install: { phase: 'idle', doneBytes: 0, totalBytes: 0 },
    installed: null,
  }
  const { nvidiaAcceleration } = offlineGpu
  let end = (_: NvidiaAccelerationStatus) => {}
  fakeDesktop.handle(nvidiaAcceleration.status, () => offered)
  fakeDesktop.handle(
    nvidiaAcceleration.install,
    () => new Promise<NvidiaAccelerationStatus>((resolve) => (end = resolve)),
  )
  fakeDesktop.handle(nvidiaAcceleration.cancel, () => true)
  render(<NvidiaAccelerationCard />)
  await page.getByRole('button', { name: 'Download' }).click()
  fakeDesktop.push(nvidiaAcceleration.onChanged, {
    ...offered,
    install: { phase: 'downloading', doneBytes: 1, totalBytes: 4 },
  })
  await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '25')
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(fakeDesktop.callsOf(nvidiaAcceleration.cancel)).toHaveLength(1)

  const failure = { stage: 'binding', message: 'A file is missing.', at: '' }
  const installed = { sizeBytes: 1e9, installedAt: '', usage: 'failed', choice: 'auto', failure } as const
  end({ ...offered, offer: { kind: 'installed' }, installed })
  await expectText('A file is missing.')
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeEnabled()
})

test('only a clear no disables CUDA', () => {
  const verdict = { code: 'whisper-no-nvidia', short: '', reason: '' }
  expect(resolveCudaOptionState('CUDA', { ...verdict, verdict: 'unavailable' })).toMatchObject({
    disabled: true,
    label: 'CUDA - requires an NVIDIA graphics card',
  })
  expect(resolveCudaOptionState('CUDA', { ...verdict, verdict: 'unknown' })).toEqual({ disabled: false, label: 'CUDA' })
  expect(resolveCudaOptionState('CUDA')).toEqual({ disabled: false, label: 'CUDA' })
})
