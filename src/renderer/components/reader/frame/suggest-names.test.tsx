import { offlineModels } from '@bridge/namespaces/offline/models'
import { offlineQueue } from '@bridge/namespaces/offline/queue'
import { offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { toOpenRecording } from '@renderer/lib/reader/open-recording'
import { fakeCloud } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render, renderHook } from '@test/pages/render'
import { Toaster } from 'sonner'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { SuggestNames } from './SuggestNames'
import { useRename } from './use-rename'
import { useSuggestNames } from './use-suggest-names'

const DETAIL = {
  fileName: 'Budget',
  fullText: 'We take larch.',
  isOwner: true,
  speakers: [] as RecordingDetail['speakers'],
  actionItems: [] as RecordingDetail['actionItems'],
} as RecordingDetail
const RECORDING = toOpenRecording('local:a', DETAIL, { title: 'Budget', fallback: null })

function Names() {
  return <SuggestNames recording={RECORDING} suggestions={useSuggestNames(RECORDING)} />
}

test('names for a recording kept here come from the model on this computer, whatever is chosen for other work', async () => {
  const cloud = fakeCloud()
  fakeDesktop.settings.offline_default_ai_model = 'cloud-default'
  fakeDesktop.handle(offlineModels.listStates, () => [])
  render(<Names />)
  await page.getByRole('button', { name: 'Suggest a title' }).click()
  await expect.element(page.getByRole('link', { name: 'Open Local Mode settings' })).toBeInTheDocument()

  fakeDesktop.handle(offlineModels.listStates, () => [{ model_id: 'qwen3-4b', state: 'ready' }] as never)
  fakeDesktop.handle(offlineTranscribe.llmRun, () => ({ ok: true, text: '1. "Larch"\nBudget\n2. Wood' }) as never)
  await page.getByRole('button', { name: 'Try again' }).click()
  fakeDesktop.handle(offlineQueue.renameLocalRow, ({ title }) => ({ ok: true as const, title }))
  await page.getByRole('button', { name: 'Larch' }).click()
  await expect
    .poll(() => fakeDesktop.callsOf(offlineQueue.renameLocalRow))
    .toEqual([[{ clientStagingId: 'a', title: 'Larch' }]])
  expect(cloud.requestsOf()).toEqual([])
})

test('a new name can be taken back, and that too', async () => {
  fakeDesktop.handle(offlineQueue.renameLocalRow, ({ title }) => ({ ok: true as const, title }))
  const { result } = renderHook(() => useRename(RECORDING))
  render(<Toaster />)
  await result.current('Oak')
  for (const name of ['Oak', 'Budget']) {
    await page.getByRole('listitem').filter({ hasText: name }).getByRole('button', { name: 'Undo' }).click()
  }
  const titles = () => fakeDesktop.callsOf(offlineQueue.renameLocalRow).map(([{ title }]) => title)
  await expect.poll(titles).toEqual(['Oak', 'Budget', 'Oak'])
})
