import { loadUiLanguage, previewUiLanguage } from '@renderer/lib/i18n'
import { flashTranscriptLine } from '@renderer/lib/reader/follow-along'
import { layOutTranscript } from '@renderer/lib/reader/transcript-lines'
import type { TranscriptSpeaker } from '@shared/cloud/transcripts'
import { fakeReaderPage, inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { showLanguage } from '../translations/shown-language'
import { SpeakerSegmentBlocks } from './SpeakerSegmentBlocks'
import { TranscriptTab } from './TranscriptTab'
import { TranscriptText } from './TranscriptText'

const SPEAKERS = [{ id: 'a', label: 'A', displayName: 'Priya Nair' }]

const segments = ['Jon said hi.', 'Then Jon left.', 'All were glad.'].map((text, index) => {
  const words = text
    .split(' ')
    .map((word, at) => ({ text: word, start: index * 5000 + at * 500, end: index * 5000 + at * 500 + 300 }))
  return { text, start: index * 5000, end: index * 5000 + 1300, speaker: index < 2 ? 'A' : 'B', words }
})
const layout = layOutTranscript({ segments, words: [] })

function draw(onRename?: (speaker: TranscriptSpeaker, name: string) => Promise<boolean>) {
  const reader = fakeReaderPage()
  const media = { currentTime: 0, played: { length: 1 }, paused: true }
  render(inReader(<TranscriptText layout={layout} speakers={SPEAKERS} pins={[]} onRename={onRename} />, reader))
  const marked = () => {
    const texts = (mark: string) => [...document.querySelectorAll(`[${mark}=true]`)].map((each) => each.textContent)
    return [...texts('data-reader-active'), ...texts('data-reader-word-active')]
  }
  return {
    reader,
    marked,
    playAt(second: number) {
      media.currentTime = second
      reader.clock.publish(media as unknown as HTMLMediaElement)
    },
  }
}

test('the spoken line and word are marked without drawing the words again', async () => {
  const { marked, playAt } = draw()
  await expect.element(page.getByText('said')).toBeVisible()
  expect(marked()).toEqual([])
  const drawn = new MutationObserver(() => {})
  drawn.observe(document.body, { subtree: true, childList: true, characterData: true })
  const seen: unknown[] = []
  for (const second of [0.6, 0.9, 5.1, 10.2]) {
    playAt(second)
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    seen.push(marked())
  }
  expect(seen).toEqual([
    ['Jon said hi.', 'said'],
    ['Jon said hi.'],
    ['Then Jon left.', 'Then'],
    ['All were glad.', 'All'],
  ])
  expect(drawn.takeRecords()).toEqual([])
})

test('a click on a word plays from there, a double click only selects it, and the arrow keys lead from time to time', async () => {
  const { reader } = draw()
  await page.getByText('left.').click()
  expect(reader.seek).toHaveBeenLastCalledWith(6)
  expect(reader.play).toHaveBeenCalledTimes(1)
  await page.getByText('glad.').dblClick()
  expect(reader.seek).toHaveBeenLastCalledWith(0)

  page.getByRole('button', { name: 'Play from 0:00' }).element().focus()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(reader.seek).toHaveBeenLastCalledWith(5)
})

test('the Tab key stops at one paragraph of a translation, and the arrow keys lead from speaker to speaker', async () => {
  const spoken = segments.map((segment, index) => ({ ...segment, speaker: index === 1 ? 'B' : 'A' }))
  const speakers = [...SPEAKERS, { id: 'b', label: 'B', displayName: 'Aiko' }]
  render(
    inReader(
      <>
        <SpeakerSegmentBlocks segments={spoken} speakers={speakers} onRename={async () => true} />
        <button type="button">After it</button>
      </>,
    ),
  )
  const focused = () => document.activeElement?.textContent
  page.getByRole('button', { name: 'Play from 0:00' }).element().focus()
  const seen: unknown[] = []
  for (const key of ['{Tab}', '{ArrowDown}', '{Tab}']) {
    await userEvent.keyboard(key)
    seen.push(focused())
  }
  expect(seen).toEqual(['Priya Nair', 'Aiko', 'After it'])
})

test('the Tab key still stops at a text that lost the paragraph where it stopped last', async () => {
  const shown = (count: number) => {
    const spoken = segments.slice(0, count)
    return inReader(
      <>
        <TranscriptText layout={layOutTranscript({ segments: spoken, words: [] })} speakers={SPEAKERS} pins={[]} />
        <SpeakerSegmentBlocks segments={spoken} speakers={SPEAKERS} />
      </>,
    )
  }
  const { rerender } = render(shown(3))
  const times = page.getByRole('button', { name: 'Play from' })
  await expect.poll(() => times.elements().length).toBe(5)
  const stops = () => times.elements().map((time) => (time as HTMLElement).tabIndex)
  for (const first of page.getByRole('button', { name: 'Play from 0:00' }).elements() as HTMLElement[]) {
    first.focus()
    await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  }
  expect(stops()).toEqual([-1, -1, 0, -1, 0])
  rerender(shown(1))
  await expect.poll(stops).toEqual([0, 0])
})

test('nobody is named in a recording on this computer while its voices are still told apart', async () => {
  const view = (speakersPending: boolean) =>
    inReader(<TranscriptTab recording={openRecording({ speakers: SPEAKERS, speakersPending })} />)
  const { rerender } = render(view(true))
  const speaker = page.getByRole('button', { name: 'Priya Nair' })
  await expect.element(page.getByText('Priya Nair').first()).toBeVisible()
  await expect.element(speaker).not.toBeInTheDocument()
  rerender(view(false))
  await expect.element(speaker.first()).toBeVisible()
})

test('voices that nobody has named follow a change of language', async () => {
  draw()
  await expect.element(page.getByText('Speaker B')).toBeVisible()
  await loadUiLanguage('de')
  onTestFinished(() => previewUiLanguage(null))
  previewUiLanguage('de')
  await expect.element(page.getByText('Sprecher B')).toBeVisible()
})

test('a rename that is not saved keeps the typed name, and a blank one changes nothing', async () => {
  const onRename = vi.fn(async () => false)
  draw(onRename)
  const name = page.getByRole('textbox')
  await page.getByRole('button', { name: 'Priya Nair' }).first().click()
  await userEvent.keyboard('Aiko{Enter}')
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(name).toHaveValue('Aiko')
  onRename.mockResolvedValue(true)
  await userEvent.keyboard('{Enter}')
  await expect.element(name).not.toBeInTheDocument()
  expect(onRename.mock.calls).toEqual([
    [SPEAKERS[0], 'Aiko'],
    [SPEAKERS[0], 'Aiko'],
  ])

  await page.getByRole('button', { name: 'Priya Nair' }).first().click()
  await name.fill('  ')
  await userEvent.keyboard('{Enter}')
  await expect.element(name).not.toBeInTheDocument()
  expect(onRename).toHaveBeenCalledTimes(2)
  // No row names the other voice.
  await expect.element(page.getByRole('button', { name: 'Speaker B' })).not.toBeInTheDocument()
})

test('a speaker is named from a translation too', async () => {
  const onRename = vi.fn(async () => true)
  render(inReader(<SpeakerSegmentBlocks segments={segments} speakers={SPEAKERS} onRename={onRename} />))
  await page.getByRole('button', { name: 'Priya Nair' }).click()
  await userEvent.keyboard('Aiko{Enter}')
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
  expect(onRename).toHaveBeenCalledWith(SPEAKERS[0], 'Aiko')
})

test('a translation names who speaks now, whoever was heard when it was made', async () => {
  const translatedSegments = ['Ja.', 'Nein.', 'Gut.'].map((text, at) => {
    return { text, speaker: 'A', start: at * 9000, end: at * 9000 + 900 }
  })
  const segments = [
    // A trim has cut its beginning off.
    { text: 'Yes.', speaker: 'B', start: 500, end: 900 },
    { text: 'No.', speaker: 'Cleo', speakerOverride: 'Cleo', start: 9000, end: 9900 },
  ]
  const speakers = [...SPEAKERS, { id: 'b', label: 'B', displayName: 'Aiko' }]
  const recording = openRecording({ segments, translatedSegments, translatedTo: 'de', speakers })
  showLanguage(recording.id, { key: 'saved', language: 'de' })
  render(inReader(<TranscriptTab recording={recording} />))
  await expect.element(page.getByText('Nein.')).toBeVisible()
  const shown = document.querySelector('[data-reader-transcript]')?.textContent
  expect(shown).toMatch(/Aiko.*Ja\..*Cleo.*Nein\..*Priya Nair.*Gut\./)
  onTestFinished(flashTranscriptLine(document, 10))
  await expect.poll(() => document.querySelector('[data-reader-flash]')?.textContent).toBe('Nein.')
})
