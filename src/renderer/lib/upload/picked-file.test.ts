import { audio } from '@bridge/namespaces/audio'
import { wavHeader } from '@shared/audio/wav'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tryDecodeAudioData, tryMediaElement } from './duration'
import { computeUploadSha256 } from './fingerprint'
import { createProgressGate } from './progress-gate'

test('the fingerprint comes from the main process, else from the bytes, else not at all', async () => {
  const blob = new Blob(['abc'])
  fakeDesktop.handle(audio.hashFile, (path) => (path === '/good' ? 'a'.repeat(64) : 'not a hash'))
  expect(await computeUploadSha256({ path: '/good', blob })).toBe('a'.repeat(64))
  expect(await computeUploadSha256({ path: '/odd', blob })).toMatch(/^ba7816bf8f01cfea[0-9a-f]{48}$/)
  expect(await computeUploadSha256({ path: '/odd' })).toBeNull()
})

test.each([
  { name: 'a burst gives its first and its last', reports: [1, 2, 3.4], published: [1, 3] },
  { name: '100 drops the held value', reports: [1, 2, 100], published: [1, 100] },
  { name: 'a return to the published value drops it too', reports: [1, 2, 1.2], published: [1] },
])('progress gate: $name', ({ reports, published }) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const seen: number[] = []
  reports.forEach(createProgressGate((percent) => seen.push(percent)).report)
  vi.runAllTimers()
  expect(seen).toEqual(published)
})

test.each([tryMediaElement, tryDecodeAudioData])(
  '%o gives the length of sound, and nothing for text',
  async (probe) => {
    const header = wavHeader({ sampleRate: 16_000, channels: 1, blockAlign: 2, bitsPerSample: 16 }, 64_000)
    expect(await probe(new Blob([Uint8Array.from(header), new Uint8Array(64_000)]))).toBeCloseTo(2)
    expect(await probe(new Blob(['words']))).toBeUndefined()
  },
)
