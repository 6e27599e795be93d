import { type ScreenshotTexts, screenshotText } from '@bridge/namespaces/screenshot-text'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeReaderPage, inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { ScreenshotsTab } from './ScreenshotsTab'

test('words appear as they are read, and go with their screenshot', async () => {
  await storeSession()
  const picture = { timestamp: 4, width: 1, height: 1, url: 'x', presignedUrl: 'https://x.test', capturedAt: '' }
  const screenshots = [{ id: 's1', ...picture }]
  const cloud = fakeCloud()
  cloud.answer('GET /screenshot/m1', json({ success: true, screenshots }))
  cloud.answer('DELETE /screenshot/s1', json({ success: true }))
  const texts = (items: ScreenshotTexts['items']) => ({ ok: true, engine: 'ready', items }) as const
  const waiting = { screenshotId: 's1', status: 'pending', text: null } as const
  fakeDesktop.handle(screenshotText.register, () => texts([waiting]))
  fakeDesktop.handle(screenshotText.list, () => texts([{ ...waiting, status: 'done', text: 'Budget for March' }]))
  const recording = openRecording({ id: 't1', mediaId: 'm1', screenshots })
  render(inReader(<ScreenshotsTab recording={recording} />, { ...fakeReaderPage(), screenshotId: 's1' }))
  await expect.element(page.getByText('Budget for March')).toBeVisible()
  await expect.element(page.getByRole('listitem')).toHaveAttribute('aria-current', 'true')

  await page.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect
    .poll(() => fakeDesktop.callsOf(screenshotText.register).at(-1))
    .toEqual([{ transcriptId: 't1', mediaIds: ['m1'], shots: [] }])
})
