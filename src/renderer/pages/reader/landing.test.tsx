import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { useAfterStopStore } from '@renderer/meeting/after-stop/store'
import { openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { Reader } from './Reader'

const tab = (name: string) => page.getByRole('tab', { name })

beforeEach(() => {
  const { begin, update } = useAfterStopStore.getState()
  useAfterStopStore.setState({ entries: {} })
  begin({ meetingSessionId: 'm1', engine: 'local', title: 'Budget', durationSec: 600 })
  update('m1', { transcriptId: 'local-staging:a', audio: 'saved' })
})

const LONG_TEXT = Array.from({ length: 80 }, (_, index) => ({
  start: index * 10_000,
  end: index * 10_000 + 900,
  speaker: 'A',
  text: `This is line ${index}.`,
}))

function open(route?: string, segments?: typeof LONG_TEXT) {
  const view = (changes: Partial<RecordingDetail> = {}) => (
    <div className="flex flex-col" style={{ height: 700 }}>
      <Reader recording={openRecording({ actionItems: [], ...(segments && { segments }), ...changes })} />
    </div>
  )
  const { rerender } = render(view(), { route })
  return { summaryArrives: () => rerender(view({ summaryMarkdown: '- Done' })) }
}

test('after Stop the page opens on the words, also from a link to the summary, and moves there once it is written', async () => {
  const { summaryArrives } = open('/?tab=summary')
  await expect.element(tab('Transcript')).toHaveAttribute('aria-selected', 'true')
  summaryArrives()
  await expect.element(tab('Summary')).toHaveAttribute('aria-selected', 'true')
})

test('somebody who chose a tab stays there', async () => {
  const { summaryArrives } = open()
  await tab('Notes').click()
  await tab('Transcript').click()
  summaryArrives()
  await expect.element(tab('Transcript')).toHaveAttribute('aria-selected', 'true')
})

test('somebody who has read on stays at that line', async () => {
  const { summaryArrives } = open('/', LONG_TEXT)
  await page.getByText('This is line 0.').element().closest('[data-reader-transcript-scroll]')?.scrollTo(0, 300)
  summaryArrives()
  await expect.element(page.getByRole('img', { name: 'New' })).toBeInTheDocument()
  await expect.element(tab('Transcript')).toHaveAttribute('aria-selected', 'true')
})

test('the line that is read stays when the speakers are found, and is there again after a look at another tab', async () => {
  const view = (segments: typeof LONG_TEXT) => (
    <div className="flex flex-col" style={{ height: 700 }}>
      <Reader recording={openRecording({ segments })} />
    </div>
  )
  const { rerender } = render(view(LONG_TEXT))
  const line = page.getByText('This is line 40.')
  const placeOfLine = () => Math.round(line.element().getBoundingClientRect().top / 20)
  await expect.element(line).toBeInTheDocument()
  const scroller = line.element().closest('[data-reader-transcript-scroll]')
  const hasScrolled = new Promise((resolve) => scroller?.addEventListener('scrollend', resolve, { once: true }))
  line.element().scrollIntoView()
  await hasScrolled
  const place = placeOfLine()

  // Each line becomes a paragraph of its own, under a name.
  rerender(view(LONG_TEXT.map((segment, index) => ({ ...segment, speaker: index % 2 ? 'B' : 'A' }))))
  await expect.poll(placeOfLine).toBe(place)
  await tab('Notes').click()
  expect(scroller?.scrollTop).toBe(0)
  await tab('Transcript').click()
  await expect.poll(placeOfLine).toBe(place)
})

test('in a narrow window a button leads from a long text to the speakers, and back to the line', async () => {
  await page.viewport(640, 700)
  onTestFinished(() => page.viewport(1280, 800))
  render(
    <div className="flex flex-col" style={{ height: 700 }}>
      <Reader recording={openRecording({ segments: LONG_TEXT })} />
    </div>,
  )
  const speakers = page.getByRole('heading', { name: 'Who spoke' })
  await page.getByRole('button', { name: 'Speakers and chapters' }).click()
  await expect.element(speakers).toBeInViewport()
  await page.getByRole('button', { name: 'Back to the text' }).click()
  await expect.element(page.getByText('This is line 0.')).toBeInViewport()
  await expect.element(speakers).not.toBeInViewport()
})
