import { clip } from '@bridge/namespaces/clip'
import { file } from '@bridge/namespaces/file'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { unzipSync } from 'fflate'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ClipMomentDialog } from './ClipMomentDialog'
import { clipFromSelection, defaultClipFileName, rangeFromPlayer } from './clip-range'
import { formatClipTime, parseClipTime } from './clip-time'
import { type DownloadPart, DownloadRefused, runMediaDownload } from './download'

test.each<[string, number | null]>([
  ['1:05', 65],
  ['1:05,5', 65.5],
  ['01:02:03.5', 3723.5],
  [' 90 ', 90],
  ['75:00', 4500],
  ['1:60', null],
  ['1.5:00', null],
  ['1:2:3:4', null],
  ['-5', null],
  ['', null],
])('the typed time %j is read as %j', (text, seconds) => {
  expect(parseClipTime(text)).toBe(seconds)
})

test('times are written with a tenth where there is one, and names of clips suit every file system', () => {
  expect([65.25, 59.96, 3723.5, -3].map(formatClipTime)).toEqual(['1:05.3', '1:00', '1:02:03.5', '0:00'])
  const name = (title: string) => defaultClipFileName(title, { startSec: 65.4, endSec: 125 }, 'mp4')
  expect([name('Q3: plan'), name('???'), name('Notes...')]).toEqual([
    'Q3 plan 1-05 to 2-05.mp4',
    'Clip 1-05 to 2-05.mp4',
    'Notes 1-05 to 2-05.mp4',
  ])
})

test('a clip is what the person selected in the words or lines, or begins where the player is', () => {
  expect(rangeFromPlayer(99.5, 100)).toEqual({ startSec: 99, endSec: 100 })
  expect(rangeFromPlayer(5, 0)).toEqual({ startSec: 5, endSec: 35 })

  const root = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => root.remove())
  const select = (from: string, to: string) => {
    const range = document.createRange()
    range.setStartBefore(root.querySelector(from) as Element)
    range.setEndAfter(root.querySelector(to) as Element)
    return clipFromSelection(root, range, 30)
  }
  root.innerHTML = `<p id="a" data-reader-clip-line="2"><i id="b" data-reader-clip-start="2" data-reader-clip-end="2.4">Hm</i></p>
    <p id="c" data-reader-clip-line="9">No words</p><p id="d" data-reader-clip-line="20">Last</p><b id="e"></b>`
  expect(select('#b', '#b')).toEqual({ startSec: 2, endSec: 3 })
  const paragraph = document.createRange()
  paragraph.setStart(root.querySelector('#c') as Element, 0)
  paragraph.setEnd(root.querySelector('#d') as Element, 0)
  expect(clipFromSelection(root, paragraph, 30)).toEqual({ startSec: 9, endSec: 20 })
  expect(select('#c', '#c')).toEqual({ startSec: 9, endSec: 20 })
  expect(select('#c', '#d')).toEqual({ startSec: 9, endSec: 30 })
  expect(select('#e', '#e')).toBeNull()
})

test('a clip is cut from where it lies, can be cancelled, and says why it was not saved', async () => {
  const toasts = watchToasts()
  const onClose = vi.fn()
  let finish = (_reply: { ok: true } | { ok: false; code: 'cancelled' | 'disk_full'; error: string }) => {}
  fakeDesktop.handle(file.showSaveDialog, () => ({ canceled: false, filePath: '/clips/Talk.mp4' }))
  fakeDesktop.handle(
    clip.save,
    () =>
      new Promise((resolve) => {
        finish = resolve
      }),
  )
  fakeDesktop.handle(clip.cancel, () => {
    finish({ ok: false, code: 'cancelled', error: '' })
    return true
  })
  const resolveSource = vi.fn().mockResolvedValue({ kind: 'transcript', id: 't1' })
  render(
    <ClipMomentDialog
      title="Talk"
      duration={60}
      range={{ startSec: 50, endSec: 60 }}
      hasVideo
      resolveSource={resolveSource}
      onClose={onClose}
    />,
  )
  const save = page.getByRole('button', { name: 'Save' })
  await page.getByLabelText('To').fill('0:50')
  await expect.element(save).toBeDisabled()
  await page.getByLabelText('To').fill('2:00')
  await save.click()
  await expect.poll(() => fakeDesktop.callsOf(clip.save)).toHaveLength(1)
  const [[request] = []] = fakeDesktop.callsOf(clip.save)
  expect(request).toMatchObject({ startSec: 50, endSec: 60, mode: 'video', outputPath: '/clips/Talk.mp4' })
  fakeDesktop.push(clip.onProgress, { jobId: request?.jobId ?? '', phase: 'cut', percent: 40 })
  await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '40')
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('progressbar')).not.toBeInTheDocument()
  expect([onClose.mock.calls.length, toasts()]).toEqual([0, []])

  await save.click()
  await expect.poll(() => fakeDesktop.callsOf(clip.save)).toHaveLength(2)
  finish({ ok: false, code: 'disk_full', error: '' })
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full')
  await save.click()
  await expect.poll(() => fakeDesktop.callsOf(clip.save)).toHaveLength(3)
  finish({ ok: true })
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  expect(toasts()).toEqual(['success: Clip saved. /clips/Talk.mp4'])
})

test('a part that does not arrive is named, and the others are packed all the same', async () => {
  const downloads: { name: string; data: Blob }[] = []
  const blobs = new Map<string, Blob>()
  const create = URL.createObjectURL
  vi.spyOn(URL, 'createObjectURL').mockImplementation((data) => {
    const address = create(data)
    blobs.set(address, data as Blob)
    return address
  })
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push({ name: this.download, data: blobs.get(this.href) as Blob })
  })
  onTestFinished(() => void vi.restoreAllMocks())
  const part = (label: string, fetch: DownloadPart['fetch']): DownloadPart => ({ label, fileName: label, fetch })
  const { missing } = await runMediaDownload(
    [
      part('Sound', async () => new Blob(['la la'], { type: 'audio/mp4' })),
      part('Video', () => Promise.reject(new DownloadRefused(403))),
      part('Words', async () => new Blob(['Hello'], { type: 'text/plain; charset=utf-8' })),
    ],
    { fileName: 'Talk.zip', signal: new AbortController().signal },
  )
  expect(missing).toEqual([{ label: 'Video', reason: expect.stringContaining('403') }])
  const [zip] = downloads
  const files = unzipSync(new Uint8Array((await zip?.data.arrayBuffer()) ?? new ArrayBuffer()))
  const texts = Object.entries(files).map(([name, bytes]) => [name, new TextDecoder().decode(bytes)])
  expect([zip?.name, texts]).toEqual([
    'Talk.zip',
    [
      ['Sound.m4a', 'la la'],
      ['Words.txt', 'Hello'],
    ],
  ])
})
