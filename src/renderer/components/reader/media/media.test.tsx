/*
 * Tests clips, saving, packing and sending, from plain functions up to menus and dialogs in a real
 * browser page. The desktop and the cloud are fakes: a test registers answers, drives the page as
 * a person would, then looks at the calls that were made and the toasts that appeared. Many waits
 * are polls, because calls and toasts come some time after a click. The constants and helpers near
 * the end serve the tests about sending to the account.
 */
import { clip, type SaveMediaFailure } from '@bridge/namespaces/clip'
import { file } from '@bridge/namespaces/file'
import { cloudRequests } from '@bridge/namespaces/offline/cloud-requests'
import { offlineMedia } from '@bridge/namespaces/offline/media'
import { cloudSyncSizes, localRecordings } from '@bridge/namespaces/offline/queue'
import { videoLeg } from '@bridge/namespaces/offline/video-leg'
import { savedRecordings } from '@bridge/namespaces/recording'
import { syncScope } from '@bridge/namespaces/sync-scope'
import { transcript } from '@bridge/namespaces/transcript'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { deferred } from '@shared/deferred'
import { asStagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { unzipSync } from 'fflate'
import { Toaster } from 'sonner'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { MoreMenu } from '../frame/MoreMenu'
import { ClipMomentDialog } from './ClipMomentDialog'
import { clipFromSelection, defaultClipFileName, rangeFromPlayer } from './clip-range'
import { formatClipTime, parseClipTime } from './clip-time'
import { type DownloadPart, DownloadRefused, runMediaDownload } from './download'
import { saveWithoutPauses } from './save-recording'
import { useSaveMenu } from './use-save-menu'
import { useSendMenu } from './use-send-menu'

// Spaces around the text are ignored and a comma counts as a decimal point. The refused times each
// break one rule: a later part of 60 or more, a fraction before the last part, more than three
// parts, a sign, and no digits at all.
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
  // 65.25 is 652.5 tenths, which rounds up to 653 and so to "1:05.3". 59.96 rounds to 600 tenths,
  // a whole minute, and a negative time is raised to 0.
  expect([65.25, 59.96, 3723.5, -3].map(formatClipTime)).toEqual(['1:05.3', '1:00', '1:02:03.5', '0:00'])
  const name = (title: string) => defaultClipFileName(title, { startSec: 65.4, endSec: 125 }, 'mp4')
  // The start of 65.4 is rounded down to 65 for the name. "???" turns into spaces and then
  // nothing, so the fallback "Clip" takes its place, and "Notes..." loses its dots before the
  // times are added.
  expect([name('Q3: plan'), name('???'), name('Notes...')]).toEqual([
    'Q3 plan 1-05 to 2-05.mp4',
    'Clip 1-05 to 2-05.mp4',
    'Notes 1-05 to 2-05.mp4',
  ])
})

test('a clip is what the person selected in the words or lines, or begins where the player is', () => {
  // A start close to the end moves back to leave one second, and a length of 0 counts as unknown
  // and so limits nothing.
  expect(rangeFromPlayer(99.5, 100)).toEqual({ startSec: 99, endSec: 100 })
  expect(rangeFromPlayer(5, 0)).toEqual({ startSec: 5, endSec: 35 })

  const root = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => root.remove())
  // Selects from before one element to after another, in a recording of 30 seconds.
  const select = (from: string, to: string) => {
    const range = document.createRange()
    range.setStartBefore(root.querySelector(from) as Element)
    range.setEndAfter(root.querySelector(to) as Element)
    return clipFromSelection(root, range, 30)
  }
  // Three kinds of place: a line whose word has its own times, two lines with only a line time,
  // and an element with neither times nor text.
  root.innerHTML = `<p id="a" data-reader-clip-line="2"><i id="b" data-reader-clip-start="2" data-reader-clip-end="2.4">Hm</i></p>
    <p id="c" data-reader-clip-line="9">No words</p><p id="d" data-reader-clip-line="20">Last</p><b id="e"></b>`
  // The word lasts from 2 to 2.4, less than the shortest clip of one second, so the end moves to
  // 3.
  expect(select('#b', '#b')).toEqual({ startSec: 2, endSec: 3 })
  // This is what selecting a whole paragraph looks like: the range ends at offset 0 of the next
  // one. It touches #d but holds none of its text, so #d counts as the next line and its 20
  // becomes the end.
  const paragraph = document.createRange()
  paragraph.setStart(root.querySelector('#c') as Element, 0)
  paragraph.setEnd(root.querySelector('#d') as Element, 0)
  expect(clipFromSelection(root, paragraph, 30)).toEqual({ startSec: 9, endSec: 20 })
  expect(select('#c', '#c')).toEqual({ startSec: 9, endSec: 20 })
  // No line follows #d, so the end falls back on the length of 30.
  expect(select('#c', '#d')).toEqual({ startSec: 9, endSec: 30 })
  // No touched element has a time, so there is no range at all.
  expect(select('#e', '#e')).toBeNull()
})

test('a clip is cut from where it lies, can be cancelled, and says why it was not saved', async () => {
  const toasts = watchToasts()
  const onClose = vi.fn()
  // Each call of clip.save puts its own resolver here, so the test decides when a cut ends and
  // how. It has to be called after the save has reached the fake, or it settles an earlier one.
  let finish = (_reply: { ok: true } | { ok: false; code: 'cancelled' | 'disk_full'; error: string }) => {}
  fakeDesktop.handle(file.showSaveDialog, () => ({ canceled: false, filePath: '/clips/Talk.mp4' }))
  fakeDesktop.handle(
    clip.save,
    () =>
      new Promise((resolve) => {
        finish = resolve
      }),
  )
  // Cancelling settles the pending save with a refusal, so the dialog learns of it through the
  // reply it is waiting for.
  fakeDesktop.handle(clip.cancel, () => {
    finish({ ok: false, code: 'cancelled', error: '' })
    return true
  })
  const resolveSource = vi.fn().mockResolvedValue({ kind: 'transcript', id: 't1' })
  render(
    <ClipMomentDialog
      title="Talk"
      kept={{ startSec: 40, endSec: 60 }}
      range={{ startSec: 50, endSec: 90 }}
      hasVideo
      resolveSource={resolveSource}
      onClose={onClose}
    />,
  )
  const save = page.getByRole('button', { name: 'Save' })
  // The range asks for 90, but the kept part ends at 60, so the field starts at 1:00.
  await expect.element(page.getByLabelText('To')).toHaveValue('1:00')
  // An end equal to the start leaves nothing to cut, and Save is disabled.
  await page.getByLabelText('To').fill('0:50')
  await expect.element(save).toBeDisabled()
  await page.getByLabelText('To').fill('2:00')
  await save.click()
  await expect.poll(() => fakeDesktop.callsOf(clip.save)).toHaveLength(1)
  const [[request] = []] = fakeDesktop.callsOf(clip.save)
  // The typed 2:00 lies beyond the kept part, so the request ends at 60 again.
  expect(request).toMatchObject({ startSec: 50, endSec: 60, mode: 'video', outputPath: '/clips/Talk.mp4' })
  // Progress is sent under the id of the running request.
  fakeDesktop.push(clip.onProgress, { jobId: request?.jobId ?? '', phase: 'cut', percent: 40 })
  await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '40')
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('progressbar')).not.toBeInTheDocument()
  // Escape during a cut stops the cut only: the dialog stays open and no toast appears.
  expect([onClose.mock.calls.length, toasts()]).toEqual([0, []])

  // Of a recording in the cloud, the address is asked for first.
  const { promise: address, resolve: answer } = deferred<{ kind: 'transcript'; id: string }>()
  // Holds the source back, so that Escape comes while the address is still awaited.
  resolveSource.mockReturnValueOnce(address)
  await save.click()
  await expect.element(page.getByRole('progressbar')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  answer({ kind: 'transcript', id: 't1' })
  await expect.element(page.getByRole('progressbar')).not.toBeInTheDocument()
  // The count is still 1: a source that arrives after the cancel must not start a cut.
  expect(fakeDesktop.callsOf(clip.save)).toHaveLength(1)

  await save.click()
  await expect.poll(() => fakeDesktop.callsOf(clip.save)).toHaveLength(2)
  // A real failure, unlike a cancel, is told inside the dialog, which stays open for another try.
  finish({ ok: false, code: 'disk_full', error: '' })
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full')
  await save.click()
  await expect.poll(() => fakeDesktop.callsOf(clip.save)).toHaveLength(3)
  finish({ ok: false, code: 'disk_full', error: '' })
  await expect.element(page.getByRole('alert')).toBeVisible()
  // Before what a trim has left.
  await page.getByLabelText('From').fill('0:05')
  await save.click()
  await expect.poll(() => fakeDesktop.callsOf(clip.save)).toHaveLength(4)
  // The typed start of 5 lies before the kept part and is raised to 40.
  expect(fakeDesktop.callsOf(clip.save)[3]?.[0]).toMatchObject({ startSec: 40, endSec: 60 })
  finish({ ok: true })
  // One call over the whole test: the cancels and failures before it did not close the dialog,
  // only the success did.
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  expect(toasts()).toEqual(['success: Clip saved. /clips/Talk.mp4'])
})

// In the first case sound and film share one address; in the second there is only the general
// download address. Both must lead to a request for /film in audio mode.
test.each([
  { account: 'a film with its sound', media: { audioDownloadUrl: '/film', originalVideoUrl: '/film' } },
  { account: 'a film without a file of its sound', media: {} },
])('of $account, the sound alone can be saved', async ({ media }) => {
  await storeSession()
  fakeCloud().answer('GET /media/m1', json({ id: 'm1', status: 'completed', downloadUrl: '/film', ...media }))
  fakeDesktop.handle(transcript.hasLocalAudio, () => ({ ok: true as const, hasLocal: false }) as never)
  // The refusal ends the save at once, since only the request matters here.
  fakeDesktop.handle(savedRecordings.save, () => refusal('cancelled', ''))
  render(inReader(<SaveMenu recording={openRecording({ id: 't1', mediaId: 'm1' })} />))
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Save the sound' }).click()
  const source = { remote: { url: '/film' }, keepRange: { startSec: 0, endSec: 601 } }
  await expect.poll(() => fakeDesktop.callsOf(savedRecordings.save)).toMatchObject([[{ mode: 'audio', source }]])
})

// The trim keeps 60 to 80, so the fields must show 1:00 and 1:20, counted from the start of the
// untrimmed recording.
test('a clip of a trimmed recording begins and ends in what is left', async () => {
  fakeCloud()
  fakeDesktop.handle(transcript.hasLocalAudio, () => ({ ok: true as const, hasLocal: true, mimeType: 'audio/wav' }))
  const trim = { startSec: 60, endSec: 80, durationSec: 20, trimmedAt: '' }
  render(inReader(<SaveMenu recording={openRecording({ id: 't1', trim })} />))
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'clip' }).click()
  await expect.element(page.getByLabelText('From')).toHaveValue('1:00')
  await expect.element(page.getByLabelText('To')).toHaveValue('1:20')
})

/**
 * A hook can run only inside a component, so this one gives useSaveMenu a place in a real menu.
 */
function SaveMenu({ recording }: { recording: OpenRecording }) {
  return <MoreMenu parts={[useSaveMenu(recording)]} />
}

test('a recording is saved without its pauses, of which a breath stays', async () => {
  const toasts = watchToasts()
  const media = { stagingId: asStagingId('talk') }
  const save = () => saveWithoutPauses('audio', 'Talk', media, { start: 0, end: 60 })
  fakeDesktop.handle(savedRecordings.save, () => ({
    ok: true as const,
    fileName: 'Talk.m4a',
    sizeBytes: 1,
    savedId: 's',
  }))
  fakeDesktop.handle(offlineMedia.silenceMap, () => ({ ok: true as const, silences: [{ start: 10, end: 20 }] }))
  await save()
  // The pause from 10 to 20 loses its middle only: a quarter of a second stays at each side, so
  // the first range ends at 10.25 and the second begins at 19.75.
  const ranges = [
    { start: 0, end: 10.25 },
    { start: 19.75, end: 60 },
  ]
  const request = { mode: 'audio', defaultName: 'Talk without pauses', source: { media, ranges } }
  expect(fakeDesktop.callsOf(savedRecordings.save)).toMatchObject([[request]])

  // In an end that was trimmed off.
  fakeDesktop.handle(offlineMedia.silenceMap, () => ({ ok: true as const, silences: [{ start: 70, end: 80 }] }))
  // The pause from 70 to 80 lies outside the range of 0 to 60. Nothing is left to take out, so the
  // person is told so and no save is asked for.
  await save()
  fakeDesktop.handle(offlineMedia.silenceMap, () => refusal('no_source', 'Gone'))
  await save()

  // Settles the scan that hangs below, once the cancel call arrives.
  let end = (_reply: SaveMediaFailure) => {}
  const scan = new Promise<SaveMediaFailure>((resolve) => {
    end = resolve
  })
  fakeDesktop.handle(offlineMedia.silenceMap, () => scan)
  fakeDesktop.handle(clip.cancel, () => {
    end(refusal('cancelled', ''))
    return true
  })
  // The earlier runs need only the record of toasts; this one needs them on the page, to read the
  // percentage and click Cancel.
  render(<Toaster />)
  const saving = save()
  await expect.poll(() => fakeDesktop.callsOf(offlineMedia.silenceMap)).toHaveLength(4)
  // The fourth scan is the hanging one, and its second argument is the job id under which progress
  // must be sent.
  const jobId = fakeDesktop.callsOf(offlineMedia.silenceMap)[3]?.[1] ?? ''
  fakeDesktop.push(clip.onProgress, { jobId, phase: 'scan', percent: 40 })
  await expect.element(page.getByText('40 %')).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await saving
  // Of four runs only the first reached the save: one had no pauses, one had no file and one was
  // cancelled.
  expect(fakeDesktop.callsOf(savedRecordings.save)).toHaveLength(1)
  // The cancelled run adds no toast besides its loading ones, which are filtered out.
  expect(toasts().filter((toast) => !toast.startsWith('loading'))).toEqual([
    'success: Saved. Talk.m4a',
    'info: There are no pauses to leave out.',
    'error: Nothing was saved. The file of this recording was not found, neither here nor in the cloud.',
  ])
})

test('a part that does not arrive is named, and the others are packed under names of their own', async () => {
  const downloads: { name: string; data: Blob }[] = []
  const blobs = new Map<string, Blob>()
  const create = URL.createObjectURL
  // A link carries only an address, so each Blob is remembered under its own, to be found again
  // when the link is clicked.
  vi.spyOn(URL, 'createObjectURL').mockImplementation((data) => {
    const address = create(data)
    blobs.set(address, data as Blob)
    return address
  })
  // Records the download in place of the browser's own. It must be a `function`, because `this` is
  // the clicked link.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push({ name: this.download, data: blobs.get(this.href) as Blob })
  })
  onTestFinished(() => void vi.restoreAllMocks())
  const part = (label: string, fetch: DownloadPart['fetch']): DownloadPart => ({ label, fileName: 'Talk', fetch })
  const { missing } = await runMediaDownload(
    [
      part('Sound', async () => new Blob(['la la'], { type: 'audio/webm' })),
      part('Screen', async () => new Blob(['film'], { type: 'video/webm' })),
      part('Song', async () => new Blob(['la'], { type: 'audio/x-m4a' })),
      part('Video', () => Promise.reject(new DownloadRefused(403))),
      part('Words', async () => new Blob(['Hello'], { type: 'text/plain; charset=utf-8' })),
    ],
    { fileName: 'Talk.zip', signal: new AbortController().signal },
  )
  // The status of the refusal has to show up in the reason, and the parts after the failed one are
  // still packed.
  expect(missing).toEqual([{ label: 'Video', reason: expect.stringContaining('403') }])
  const [zip] = downloads
  const files = unzipSync(new Uint8Array((await zip?.data.arrayBuffer()) ?? new ArrayBuffer()))
  const texts = Object.entries(files).map(([name, bytes]) => [name, new TextDecoder().decode(bytes)])
  // All parts ask for the name "Talk". Sound takes Talk.webm, so Screen, also webm, gets its label
  // added, while Song and Words have extensions of their own and keep the plain name.
  expect([zip?.name, texts]).toEqual([
    'Talk.zip',
    [
      ['Talk.webm', 'la la'],
      ['Talk (Screen).webm', 'film'],
      ['Talk.m4a', 'la'],
      ['Talk.txt', 'Hello'],
    ],
  ])
})

const ID = asStagingId('a')
/**
 * The 9 * 1024 ** 2 bytes of sound are what the send dialog is later expected to show as "9 MB".
 */
const SIZE = {
  clientStagingId: ID,
  transcriptBytes: 1,
  audioBytes: 9 * 1024 ** 2,
  recordingBytes: 9 * 1024 ** 2,
  audioExact: true,
  hasVideo: false,
}
/**
 * A finished record without any download address, so neither sound nor video is in the account.
 */
const TEXT_ONLY = { id: 'm1', storage_path: 'transcript-only/m1', status: 'completed' }
/**
 * Both addresses are the same and there is none for a video, so only the video is lacking.
 */
const SOUND = {
  id: 'm1',
  status: 'completed',
  downloadUrl: 'https://cloud/sound',
  audioDownloadUrl: 'https://cloud/sound',
}

function SendMenu({ recording }: { recording: OpenRecording }) {
  return <MoreMenu parts={[useSendMenu(recording)]} />
}

/**
 * Opens the send menu for a recording that is in the account and also on this computer. `media` is
 * the cloud's record, `isVideo` describes the local file, and the rest overrides details of the
 * recording. The answers are registered before the render, which sets off the requests. The fake
 * cloud is returned so that a test can count them.
 */
async function openInAccount({
  media,
  isVideo,
  ...detail
}: { media: object; isVideo: boolean } & Partial<RecordingDetail>) {
  await storeSession()
  const cloud = fakeCloud()
  cloud.answer('GET /media/m1', json(media))
  fakeDesktop.handle(localRecordings.getAudioPath, () => ({ ok: true, fileUrl: '/a', isVideo }) as never)
  render(<SendMenu recording={openRecording({ id: 't1', mediaId: 'm1', clientStagingId: ID, ...detail })} />)
  return cloud
}

// What is offered is what the local file has and the account lacks: a local film offers both
// against a record of text only, but just the video once the sound is there.
test.each([
  { media: TEXT_ONLY, syncScope: 'text', isVideo: false, offered: ['Send the sound to the cloud…'] },
  {
    media: TEXT_ONLY,
    syncScope: 'text',
    isVideo: true,
    offered: ['Send the sound to the cloud…', 'Send the video to the cloud…'],
  },
  { media: SOUND, syncScope: 'audio', isVideo: true, offered: ['Send the video to the cloud…'] },
] as const)('what the account lacks can be sent: $offered', async ({ offered, ...recording }) => {
  await openInAccount(recording)
  await page.getByRole('button', { name: 'More actions' }).click()
  expect(
    page
      .getByRole('menuitem')
      .elements()
      .map((item) => item.textContent),
  ).toEqual(offered)
})

test.each([
  { case: 'the film is on its way', media: SOUND, syncScope: 'everything', isVideo: true },
  { case: 'somebody else shared it', media: TEXT_ONLY, syncScope: 'text', isVideo: false, isOwner: false },
  { case: 'it is private there', media: TEXT_ONLY, syncScope: 'local', isVideo: false },
] as const)('nothing is offered to be sent when $case', async ({ case: _, ...recording }) => {
  const cloud = await openInAccount(recording)
  // An absent button proves nothing while data is still loading, as it would be absent then too.
  // So the test waits for the request and for all queries to rest before it looks.
  await expect.poll(() => cloud.requestsOf('GET /media/m1')).toHaveLength(1)
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  await expect.element(page.getByRole('button', { name: 'More actions' })).not.toBeInTheDocument()
})

test('a video that was cancelled on its way can still be sent', async () => {
  // One object that is changed later: the retry clears `hasUnsentVideo`, so the next list of
  // arrived recordings shows the video as on its way and the menu has nothing left to offer.
  const arrived = { transcriptId: 't1', clientStagingId: ID, hasUnsentVideo: true }
  fakeDesktop.handle(localRecordings.listArrived, () => ({ ok: true as const, recordings: [arrived] }))
  fakeDesktop.handle(cloudSyncSizes.cloudSyncSizes, () => ({ ok: true as const, sizes: [SIZE] }))
  fakeDesktop.handle(videoLeg.videoLegControl, () => {
    arrived.hasUnsentVideo = false
    return { ok: true as const }
  })
  await openInAccount({ media: SOUND, syncScope: 'everything', isVideo: true })
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Send the video to the cloud…' }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect
    .poll(() => fakeDesktop.callsOf(videoLeg.videoLegControl))
    .toEqual([[{ clientStagingId: ID, action: 'retry' }]])
  await expect.element(page.getByRole('button', { name: 'More actions' })).not.toBeInTheDocument()
})

test('the sound is sent once the person has seen how much it is, and a refusal is told', async () => {
  const toasts = watchToasts()
  const refused = refusal('WRITE_FAILED', 'ENOSPC: no space left')
  // Used up in order: the first round is refused, the second succeeds.
  const replies = [refused, { ok: true as const, queueRowId: 'q', localFlipped: false }]
  fakeDesktop.handle(syncScope.flip, () => replies.shift() ?? refused)
  fakeDesktop.handle(cloudSyncSizes.cloudSyncSizes, () => ({ ok: true as const, sizes: [SIZE] }))
  fakeDesktop.handle(cloudRequests.syncToCloudNow, () => refusal('ALREADY_SYNCING', ''))
  const cloud = await openInAccount({ media: TEXT_ONLY, syncScope: 'text', isVideo: false })
  // Once the sound is there, the recording has another record.
  queryClient.setQueryData(queryKeys.transcript('t1'), { mediaId: 'm2' })
  // The second round opens the menu again, so a refusal must leave the offer in place.
  for (const calls of [1, 2]) {
    await page.getByRole('button', { name: 'More actions' }).click()
    await page.getByRole('menuitem').click()
    await expect.element(page.getByRole('alertdialog')).toHaveTextContent('9 MB')
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    await expect.poll(() => fakeDesktop.callsOf(syncScope.flip)).toHaveLength(calls)
  }
  // Two sends but one sync: the refused flip must not lead to one.
  await expect.poll(() => fakeDesktop.callsOf(cloudRequests.syncToCloudNow)).toEqual([[ID, 'Budget', 'audio']])
  expect(toasts()[0]).toContain('Nothing was sent')
  await expect.poll(() => queryClient.getQueryState(queryKeys.transcript('t1'))?.isInvalidated).toBe(true)
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  // The transcript is marked stale, yet the record m1 was asked for just once, because by then the
  // recording points to m2.
  expect(cloud.requestsOf('GET /media/m1')).toHaveLength(1)
})
