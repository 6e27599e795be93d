import { meetingVideo } from '@bridge/namespaces/offline/queue'
import { asStagingId } from '@shared/ids'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeReaderPage, inReader, openRecording } from '@test/pages/reader-page'
import { render, renderHook } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useMomentPins } from '../notes/use-recording-notes'
import { ScreenshotGallery } from './ScreenshotGallery'
import { ScreenshotsTab } from './ScreenshotsTab'
import { getScreenshotSrc, imageBlobAsPng, localReaderScreenshots, withNoteImages } from './screenshots'

const GIF = 'data:image/gif;base64,R0lGODlhAQABAIAAAP///wAAACwAAAAAAQABAAACAkQBADs='

test('pictures of the notes stand among the screenshots, each at its moment', () => {
  const notes = `![a](${GIF} "screenshot-12s")\n\ntext\n\n![b](/media/note-picture/1)\n\n![c](https://example.com/c.png)`
  const own = [12, 5].map((timestamp) => ({ id: `s${timestamp}`, timestamp, width: 1, height: 1, url: '/x' }))
  const found = withNoteImages(localReaderScreenshots(own), notes).map(({ id, timestamp }) => [id, timestamp])
  expect(found).toEqual([
    ['note-image-1', 0],
    ['s5', 5],
    ['s12', 12],
    ['note-image-0', 12],
  ])
})

test.each([
  ['https://signed', 'x.png', 'https://signed'],
  ['', 'https://far/x.png', 'https://far/x.png'],
  ['', 'r2/x.png', 'https://api.quorvel.test/r2/x.png'],
  ['', '/r2/x.png', 'https://api.quorvel.test/r2/x.png'],
  ['', 'x.png', 'https://api.quorvel.test/r2/x.png'],
])('with the signed address %j, %j loads from %s', (signedUrl, url, address) => {
  expect(getScreenshotSrc({ signedUrl, url })).toBe(address)
})

test('a picture of any kind is copied as PNG', async () => {
  expect((await imageBlobAsPng(GIF)).type).toBe('image/png')
  const png = new Blob(['no picture'], { type: 'image/png' })
  expect(await (await imageBlobAsPng('x', async () => new Response(png))).text()).toBe('no picture')
  await expect(imageBlobAsPng('x', async () => new Response(null, { status: 403 }))).rejects.toThrow('failed: 403')
})

test('a click on a screenshot moves the player there, and its owner can delete it', async () => {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer('DELETE /screenshot/s1', json({ success: true }))
  const reader = fakeReaderPage()
  const shots = [4, 65].map((timestamp, index) => ({
    id: `s${index}`,
    timestamp,
    width: 1,
    height: 1,
    url: 'x',
    presignedUrl: GIF,
    capturedAt: '',
  }))
  cloud.answer('GET /screenshot/m1', json({ success: true, screenshots: shots }))
  const recording = openRecording({ id: 't1', mediaId: 'm1', screenshots: shots })
  const { rerender } = render(inReader(<ScreenshotsTab recording={recording} />, reader))
  await page.getByRole('button', { name: 'Play from 1:05' }).click()
  expect(reader.seek.mock.calls).toEqual([[65]])

  await page.getByRole('button', { name: 'Open large' }).first().click()
  await expect.element(page.getByRole('dialog', { name: 'Screenshot at 0:04' })).toBeVisible()
  await page.getByRole('button', { name: 'Next screenshot' }).click()
  await expect.element(page.getByRole('dialog', { name: 'Screenshot at 1:05' })).toBeVisible()
  // The button has the focus, and is disabled now.
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(page.getByRole('dialog', { name: 'Screenshot at 0:04' })).toBeVisible()
  await userEvent.keyboard('{Escape}')

  await page.getByRole('button', { name: 'Delete' }).last().click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => cloud.requestsOf('DELETE /screenshot/s1')).toHaveLength(1)
  rerender(inReader(<ScreenshotsTab recording={openRecording({ ...recording.detail, isOwner: false })} />, reader))
  await expect.element(page.getByRole('button', { name: 'Delete' })).not.toBeInTheDocument()
})

test('a picture that was pasted into the notes is given no time, and opens large', async () => {
  const onSeek = vi.fn()
  render(<ScreenshotGallery screenshots={withNoteImages([], `![](${GIF})`)} onSeek={onSeek} />)
  await page.getByRole('button', { name: 'Open large' }).first().click()
  await expect.element(page.getByRole('dialog', { name: 'Picture from the notes' })).toBeVisible()
  expect([onSeek.mock.calls, document.body.textContent?.includes('0:00')]).toEqual([[], false])
})

test('pictures that this computer has are marked unless a trim cut them off, and are deleted in the account too', async () => {
  let taken = [4, 65].map((timestamp) => ({ id: `at${timestamp}`, timestamp, width: 1, height: 1, url: GIF }))
  fakeDesktop.handle(meetingVideo.getScreenshots, () => ({ ok: true as const, screenshots: taken }))
  const trim = { startSec: 10, endSec: 65, durationSec: 90, trimmedAt: '' }
  const recording = openRecording({ id: 't1', mediaId: 'm1', clientStagingId: asStagingId('a'), trim })
  const { result } = renderHook(() => useMomentPins(recording))
  await expect.poll(() => result.current).toMatchObject([{ kind: 'screenshot', atSec: 65 }])
  render(inReader(<ScreenshotsTab recording={recording} />))

  await storeSession()
  const cloud = fakeCloud()
  const inAccount = { id: 's1', idempotencyKey: 'at65', timestamp: 65, width: 1, height: 1, url: 'x' }
  cloud.answer('GET /screenshot/m1', json({}, 500), json({ success: true, screenshots: [inAccount] }))
  cloud.answer('DELETE /screenshot/s1', json({ success: true }))
  fakeDesktop.handle(meetingVideo.deleteScreenshot, (_, id) => {
    taken = taken.filter((shot) => shot.id !== id)
    return { ok: true as const }
  })
  const confirm = () => page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  const toasts = watchToasts()
  await page.getByRole('button', { name: 'Delete' }).click()
  await confirm()
  await expect.poll(toasts).toEqual([expect.stringContaining('The screenshot was not deleted')])
  expect(fakeDesktop.callsOf(meetingVideo.deleteScreenshot)).toEqual([])
  await confirm()
  await expect.element(page.getByText('No screenshots')).toBeVisible()
  expect(cloud.requestsOf('DELETE /screenshot/s1')).toHaveLength(1)
  expect(fakeDesktop.callsOf(meetingVideo.deleteScreenshot)).toEqual([['a', 'at65']])
})
