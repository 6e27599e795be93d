/*
 * Checks the export sheet, the export menu and the slide preview in a browser page, with the cloud
 * and the desktop bridge replaced by fakes. The recording's id steers the path: a local: id stays
 * on this computer, while t1 goes to the fake cloud. Most tests open the sheet through openSheet
 * with CONTENT, so the document itself is known, and then look at the preview region and the
 * buttons as a person would find them by name.
 */
import { file } from '@bridge/namespaces/file'
import { offlineQueue } from '@bridge/namespaces/offline/queue'
import { transcript } from '@bridge/namespaces/transcript'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@renderer/components/ui/DropdownMenu'
import { readPrefs, writePrefs } from '@renderer/lib/export/preferences'
import type { TranscriptContentForExport } from '@shared/export/content'
import type { RecapSlide } from '@shared/export/deck/slides'
import { fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { SlideDeckPreview } from './deck/SlideDeckPreview'
import { ExportMenuItems } from './ExportMenuItems'
import { ExportPreviewSheet } from './ExportPreviewSheet'

/**
 * Twenty lines are more than the preview shows, so its cut can be seen. There are no chapters,
 * which is why no box for them is expected.
 */
const CONTENT: TranscriptContentForExport = {
  title: 'Plan',
  segments: Array.from({ length: 20 }, (_, index) => ({
    start: index * 25_000,
    text: `Line ${index}.`,
    speaker: index % 2 ? 'Ann' : 'Bo',
  })),
  summary: '## Key Takeaways\n- **Ship** it',
  topics: [{ label: 'Launch' }],
}

const button = (name: string | RegExp) => page.getByRole('button', { name })
const preview = page.getByRole('region', { name: 'Preview' })

// The choices outlive a sheet in localStorage, so without this a test would start from what the
// one before it chose.
beforeEach(() => localStorage.clear())

/**
 * Hands back the spy, so that a test can see the sheet ask to be closed. Leaving content out, or
 * passing undefined, gives CONTENT.
 */
function openSheet(id: string, content: TranscriptContentForExport | undefined = CONTENT) {
  const onOpenChange = vi.fn()
  render(
    <ExportPreviewSheet open onOpenChange={onOpenChange} transcriptId={id} transcriptName="Plan" content={content} />,
  )
  return onOpenChange
}

test('the page shows what is ticked, in its order, and the choices are there the next time', async () => {
  openSheet('local:a')
  await expect.element(preview.getByText('Ship it')).toBeVisible()
  await expect.element(preview.getByText('Line 7.')).toBeVisible()
  expect(preview.getByText('Line 8.').query()).toBeNull()
  expect(page.getByRole('checkbox', { name: 'Chapters' }).query()).toBeNull()

  // Topics starts unticked and Summary ticked, so these clicks test one change each way.
  await page.getByRole('checkbox', { name: 'Topics' }).click()
  await expect.element(preview.getByText('Launch')).toBeVisible()
  await page.getByRole('checkbox', { name: 'Summary' }).click()
  await expect.element(preview.getByText('Ship it')).not.toBeInTheDocument()

  // The click gives the grip the focus that the keys need. With three rows, two presses take
  // Transcript to the top from wherever it began.
  await button('Move Transcript').click()
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  const boxes = () =>
    page
      .getByRole('checkbox')
      .elements()
      .map((box) => box.closest('label')?.textContent)
  expect(boxes()).toEqual(['Transcript', 'Summary', 'Topics'])
  await page.getByRole('combobox').click()
  await page.getByRole('option', { name: 'None' }).click()
  await button(/^Text/).click()
  // Without the summary and with times set to None, the text runs from the title straight to the
  // transcript, and no time stands beside Bo.
  await expect.element(preview.getByText(/^Plan\s+Transcript\s+Bo: Line 0\./)).toBeVisible()

  // Another recording gets a newly mounted sheet, which must read the stored format and not start
  // from the default.
  openSheet('local:b')
  await expect.element(button(/^Text/).last()).toHaveAttribute('aria-pressed', 'true')
})

test('a section is dragged right before another', async () => {
  openSheet('local:a')
  const row = (name: string) => page.getByRole('listitem').filter({ hasText: name })
  // Landing on Summary puts Transcript right before it, and so first of the three.
  await userEvent.dragAndDrop(row('Transcript'), row('Summary'))
  const boxes = page
    .getByRole('checkbox')
    .elements()
    .map((box) => box.closest('label')?.textContent)
  expect(boxes).toEqual(['Transcript', 'Summary', 'Topics'])
})

test('with nothing ticked there is nothing to save, but subtitles need only the transcript', async () => {
  openSheet('local:a')
  await page.getByRole('checkbox', { name: 'Summary' }).click()
  await page.getByRole('checkbox', { name: 'Transcript' }).click()
  await expect.element(button('Save as PDF')).toBeDisabled()
  // The boxes are still unticked here; a subtitle file does not look at them.
  await button(/^SRT/).click()
  await expect.element(preview.getByText(/00:00:00,000 -->/)).toBeVisible()
  await expect.element(button('Save as SRT')).toBeEnabled()
  // PowerPoint is closed to this recording because of its local id, not because of the ticks.
  await expect.element(button(/^PowerPoint/)).toBeDisabled()
})

test('the cloud is asked once for a preview, when the choices have rested', async () => {
  await storeSession()
  // A different answer for each format lets the outcomes be told apart: text, a refusal with 403,
  // a failure with 500, and slides as JSON.
  const cloud = fakeCloud()
  cloud.answer('GET /transcripts/t1/export?format=md', () => new Response('# From the cloud'))
  cloud.answer('GET /transcripts/t1/export?format=txt', json({}, 403))
  cloud.answer('GET /transcripts/t1/export?format=srt', json({}, 500))
  cloud.answer('GET /transcripts/t1/export?format=pptx', json({ slides: [DECK[0]] }))
  openSheet('t1')
  await expect.element(button(/^SRT/)).toBeVisible()
  // Both at once, however slow the computer is.
  for (const format of [/^SRT/, /^Markdown/]) (button(format).element() as HTMLElement).click()
  await expect.element(preview.getByText('# From the cloud')).toBeVisible()
  // SRT was chosen first and replaced at once, so its request must never have gone out. Had each
  // click asked the cloud, the list would be srt, md.
  expect(
    cloud.requestsOf('GET /transcripts/t1/export').map(({ url }) => new URL(url).searchParams.get('format')),
  ).toEqual(['md'])
  // A 403 gets its own message about sharing, while the 500 for SRT below gets the general one.
  await button(/^Text/).click()
  await expect.element(preview.getByText('This recording is not shared with you any more.')).toBeVisible()
  await button(/^SRT/).click()
  await expect.element(preview.getByText('The preview could not be made.')).toBeVisible()
  await button(/^PowerPoint/).click()
  await expect.element(preview.getByText('Launch plan')).toBeVisible()
  // Without a connection the file is built here, and so is its preview.
  cloud.answer('GET /transcripts/t1/export?format=txt', unreachable)
  // Text was refused a moment ago, so this passes only if the format is asked for again and the
  // old refusal is not shown.
  await button(/^Text/).click()
  await expect.element(preview.getByText(/^Plan\s/)).toBeVisible()
})

test('a recap is shown before it is copied', async () => {
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
  const onOpenChange = openSheet('local:a')
  await button(/^E-mail/).click()
  await expect.element(preview.getByText('Key takeaways')).toBeVisible()
  await button('Copy for e-mail').click()
  // The copy is asynchronous, so the closing call is polled for. It comes after the write, which
  // can then be counted at once.
  await expect.poll(() => onOpenChange.mock.lastCall).toEqual([false])
  expect(write).toHaveBeenCalledOnce()
  write.mockRestore()
})

test('the menu saves a recording on this computer at once, with the names given here', async () => {
  const cloud = fakeCloud()
  // Both lines belong to speaker A, whom speakerNames calls Ann, but the second has an override.
  // The expected text is therefore Ann at 00:00:04 and JD at 00:00:06, from the starts 4 and 6.
  fakeDesktop.handle(
    offlineQueue.readStagingJson,
    () =>
      ({
        ok: true,
        segments: [
          { start: 4, end: 5, text: 'Hello', speaker: 'A' },
          { start: 6, end: 7, text: 'Bye', speaker: 'A', speakerOverride: 'JD' },
        ],
        speakerNames: { A: 'Ann' },
        actionItems: [],
        topicLabels: [],
        chapters: [],
      }) as never,
  )
  fakeDesktop.handle(transcript.getLocalFallbackSummary, () => ({ enhancedContent: 'Ship it.' }) as never)
  fakeDesktop.handle(file.showSaveDialog, () => ({ canceled: false, filePath: '/home/mara/Plan.txt' }))
  fakeDesktop.handle(file.write, () => ({ success: true as const }))
  const onOpenSheet = vi.fn()
  render(
    <DropdownMenu>
      <DropdownMenuTrigger>Export</DropdownMenuTrigger>
      <DropdownMenuContent>
        <ExportMenuItems transcriptId="local:a" transcriptName="Plan" onOpenSheet={onOpenSheet} />
      </DropdownMenuContent>
    </DropdownMenu>,
  )
  await button('Export').click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  // The s flag lets .* run across line breaks, so whatever stands between the summary and the
  // first line does not matter.
  await expect
    .poll(() => fakeDesktop.callsOf(file.write)[0]?.[0].content)
    .toMatch(/Ship it\.\n.*Ann \(00:00:04\): Hello\n\nJD \(00:00:06\): Bye/s)
  // A recording on this computer is saved without a single GET to the cloud.
  expect(cloud.requestsOf('GET')).toEqual([])

  // Of what was chosen last, this recording has nothing.
  const enabled = { summary: false, transcript: false, topics: true }
  // Topics is ticked, but the staged recording has an empty topicLabels. The inner spread keeps
  // the ticks of the sections not named here.
  writePrefs({ ...readPrefs(), enabled: { ...readPrefs().enabled, ...enabled } })
  await button('Export').click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  await expect.poll(() => onOpenSheet.mock.calls).toHaveLength(1)
  // Still the one write from the first save: this time the menu opened the sheet instead of
  // writing a file.
  expect(fakeDesktop.callsOf(file.write)).toHaveLength(1)

  await button('Export').click()
  await page.getByRole('menuitem', { name: 'More formats and choices' }).click()
  expect(onOpenSheet).toHaveBeenCalledTimes(2)
})

const DECK: RecapSlide[] = [
  { kind: 'title', title: 'Launch plan', meta: ['March 5, 2026'], attendees: ['Ann'] },
  {
    kind: 'chapter',
    title: 'Price',
    bullets: ['Stays'],
    screenshot: { width: 1000, height: 4000, timestampSeconds: 65 },
  },
  { kind: 'topics', title: 'Topics', topics: ['a', 'b', 'c', 'fourth'] },
]

test('slides are drawn as in the file, as wide as their card', async () => {
  const { container } = render(
    <div style={{ width: 600 }}>
      <SlideDeckPreview slides={DECK} />
    </div>,
  )
  // The 65 seconds of the screenshot read as one minute and five seconds.
  await expect.element(page.getByText('Screenshot at 01:05')).toBeInTheDocument()
  const cards = [...container.querySelectorAll('li')]
  expect(cards.map(({ clientWidth }) => clientWidth)).toEqual([600, 600, 600])
  const picture = container.querySelector('svg')?.parentElement as HTMLElement
  // offsetWidth and offsetHeight ignore the transform, so these are sizes on the full page and not
  // on the 600 pixel card.
  expect([picture.offsetWidth, picture.offsetHeight]).toEqual([111, 426])
  const [first, fourth] = ['a', 'fourth'].map((text) =>
    page.getByText(text, { exact: true }).element().getBoundingClientRect(),
  )
  // Four topics do not fit in one row, so the last must start below the first. These rectangles do
  // include the transform, but both are scaled alike and the comparison holds.
  expect(fourth?.top).toBeGreaterThan(first?.bottom ?? 0)
  expect(page.getByText('3', { exact: true }).query()).not.toBeNull()
})
