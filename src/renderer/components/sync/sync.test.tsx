import { cloudRequests } from '@bridge/namespaces/offline/cloud-requests'
import { type CloudSyncSize, cloudSyncSizes } from '@bridge/namespaces/offline/queue'
import { useSyncQueueStore } from '@renderer/lib/sync/queue-store'
import { asStagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { choiceTotals } from './choice-totals'
import { SyncToCloudButton } from './SyncToCloudButton'

const MB = 1024 ** 2
const ID = asStagingId('abc')
const SOUND: CloudSyncSize = {
  clientStagingId: ID,
  transcriptBytes: 2048,
  recordingBytes: 9 * MB,
  audioBytes: 9 * MB,
  audioExact: true,
  hasVideo: false,
}
const FILM = { ...SOUND, recordingBytes: 6 * 1024 * MB, audioBytes: 40 * MB, audioExact: false, hasVideo: true }
const SYNCED = {
  ok: true,
  clientStagingId: ID,
  serverTranscriptId: 't',
  serverMediaId: 'm',
  mediaPending: false,
} as const
const button = (name: string) => page.getByRole('button', { name })

test('a film asks how much of it goes, with sizes, and remembers the answer', async () => {
  const toasts = watchToasts()
  fakeDesktop.handle(cloudSyncSizes.cloudSyncSizes, () => ({ ok: true as const, sizes: [FILM] }))
  fakeDesktop.handle(cloudRequests.syncToCloudNow, () => SYNCED)
  render(<SyncToCloudButton clientStagingId={ID} transcriptName="Demo" />)
  await button('Sync to cloud').click()
  await expect.element(page.getByRole('radio', { name: /audio.*about 40 MB/ })).toBeChecked()
  await expect.element(page.getByRole('radio', { name: /Everything.*6\.0 GB.*large upload/ })).toBeVisible()
  await page.getByRole('radio', { name: /Text only.*2 KB/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Sync to cloud' }).click()
  await expect.poll(() => fakeDesktop.callsOf(cloudRequests.syncToCloudNow)).toEqual([[ID, 'Demo', 'text']])
  await expect.poll(() => toasts().join()).toContain('The recording is in the cloud')

  await button('Sync to cloud').click()
  await expect.element(page.getByRole('radio', { name: /Text only/ })).toBeChecked()
})

test.each([
  { surface: 'pick-file', sizes: [SOUND], says: 'audio and video are uploaded' },
  { surface: 'social-media', sizes: [SOUND], says: 'original audio is uploaded' },
  { surface: 'meeting-live', sizes: [{ ...SOUND, audioBytes: 0 }], says: 'Only its transcript will sync' },
  { surface: null, sizes: null, says: 'original audio is uploaded' },
])('without a picture the plain question says what goes: $says', async ({ surface, sizes, says }) => {
  const toasts = watchToasts()
  fakeDesktop.handle(cloudSyncSizes.cloudSyncSizes, () =>
    sizes ? { ok: true as const, sizes } : refusal('WRITE_FAILED', 'The disk is gone'),
  )
  fakeDesktop.handle(cloudRequests.syncToCloudNow, () => refusal('SYNC_FAILED', 'STORAGE_FULL: No room left'))
  render(<SyncToCloudButton clientStagingId={ID} transcriptName="Foo.mp3" listed={{ surface, syncScope: 'local' }} />)
  await button('Sync to cloud').click()
  const dialog = page.getByRole('alertdialog', { name: /Foo\.mp3/ })
  await expect.element(dialog).toHaveTextContent(says)
  await dialog.getByRole('button', { name: 'Sync to cloud' }).click()
  await expect.poll(toasts).toEqual(['error: The recording was not synced. No room left'])
  expect(fakeDesktop.callsOf(cloudRequests.syncToCloudNow)).toEqual([[ID, 'Foo.mp3', undefined]])
})

test.each([
  { syncScope: 'text', level: 'audio' },
  { syncScope: 'everything', level: undefined },
] as const)('sound is promised, and goes with a recording that waits as $syncScope', async ({ syncScope, level }) => {
  fakeDesktop.handle(cloudSyncSizes.cloudSyncSizes, () => ({ ok: true as const, sizes: [SOUND] }))
  fakeDesktop.handle(cloudRequests.syncToCloudNow, () => SYNCED)
  render(<SyncToCloudButton clientStagingId={ID} transcriptName="Demo" listed={{ syncScope }} />)
  await button('Sync to cloud').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sync to cloud' }).click()
  await expect.poll(() => fakeDesktop.callsOf(cloudRequests.syncToCloudNow)).toEqual([[ID, 'Demo', level]])
  await expect.element(button('Sync to cloud')).toHaveFocus()
})

test('a recording that is on its way shows how far, whoever sent it', async () => {
  const transfer = { id: '1', clientStagingId: ID, status: 'running', phase: 'media', sentBytes: 450, totalBytes: 1000 }
  useSyncQueueStore.setState({ transfers: [transfer as never] })
  render(<SyncToCloudButton clientStagingId={ID} transcriptName="Demo" />)
  await expect.element(button('Syncing 42%')).toHaveAttribute('aria-disabled', 'true')
})

test('an estimate makes only the sum that holds it inexact', () => {
  const { text, audio, everything } = choiceTotals([SOUND, FILM])
  expect([text, audio.isExact, everything.isExact]).toEqual([{ bytes: 4096, isExact: true }, false, true])
  expect(choiceTotals([{ ...FILM, audioBytes: 0 }]).audio).toEqual({ bytes: 2048, isExact: true })
})
