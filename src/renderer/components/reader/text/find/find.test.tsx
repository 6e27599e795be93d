import { spelling } from '@bridge/namespaces/offline/spelling'
import { transcript } from '@bridge/namespaces/transcript'
import { isFreeKey } from '@renderer/lib/media/player-keys'
import { correctWords } from '@renderer/lib/reader/word-corrections'
import { asStagingId } from '@shared/ids'
import { refusal } from '@shared/results'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeReaderPage, inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { Toaster } from 'sonner'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { showLanguage } from '../../translations/shown-language'
import { TranscriptTab } from '../TranscriptTab'
import { TranscriptFindReplace } from './TranscriptFindReplace'

const REPLACE = 'POST /transcripts/t1/text/replace'
const button = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(() => storeSession())

function open(id: string, speakers: string[] = []) {
  const segments = ['Jon said hi.', 'Then Jon left.'].map((text, index) => ({
    text,
    speaker: speakers[index],
    start: index * 1000,
    end: index * 1000 + 900,
  }))
  const view = () => {
    const recording = openRecording({ id, segments, words: [], summaryMarkdown: 'Jon left.' })
    return inReader(
      <div data-reader-transcript-scroll>
        <TranscriptFindReplace recording={recording} />
        <p data-reader-summary>Jon left.</p>
        <TranscriptTab recording={recording} />
      </div>,
    )
  }
  const { rerender } = render(view())
  return { readAgain: () => rerender(view()) }
}

function select(element: Element | null, start: number, end: number) {
  const text = element?.firstChild as Text
  getSelection()?.setBaseAndExtent(text, start, text, end)
  document.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }))
}

test('the selected word is replaced alone, and one that is gone is said to be so', async () => {
  const cloud = fakeCloud()
  cloud.answer(REPLACE, json({ success: true, transcriptId: 't1', replacements: 1 }), json({}, 409))
  open('t1')
  await expect.element(page.getByText('Then Jon left.')).toBeVisible()
  select(document.querySelectorAll('[data-reader-text-line]')[1] ?? null, 5, 8)
  await button('Correct').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('2 of 2')
  await userEvent.keyboard('John{Enter}')
  await expect.poll(() => cloud.requestsOf(REPLACE).length).toBe(1)
  expect(await cloud.requestsOf(REPLACE)[0]?.json()).toEqual({
    find: 'Jon',
    replace: 'John',
    addToDictionary: false,
    occurrence: 1,
    matches: 2,
  })
  await button('Replace').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('changed meanwhile')
})

test('words that hold the old ones are not replaced again before all others', async () => {
  const cloud = fakeCloud()
  cloud.answer(REPLACE, json({ success: true, transcriptId: 't1', replacements: 1 }))
  open('t1')
  await expect.element(page.getByText('Then Jon left.')).toBeVisible()
  select(document.querySelector('[data-reader-text-line]'), 0, 3)
  await button('Correct').click()
  await userEvent.keyboard('Jon Smith')
  for (const next of ['2 of 2', '1 of 2']) {
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('status')).toHaveTextContent(next)
  }
  const requests = await Promise.all(cloud.requestsOf(REPLACE).map((request) => request.json()))
  expect(requests).toMatchObject([
    { occurrence: 0, matches: 2 },
    { occurrence: 1, matches: 2 },
  ])
})

test('a correction that was undone before the page had read it is no longer counted', async () => {
  fakeCloud().answer(REPLACE, json({ success: true, transcriptId: 't1', replacements: 1 }))
  const { readAgain } = open('t1')
  await expect.element(page.getByText('Then Jon left.')).toBeVisible()
  select(document.querySelector('[data-reader-text-line]'), 0, 3)
  await button('Correct').click()
  await userEvent.keyboard('John{Enter}')
  await expect.element(page.getByRole('status')).toHaveTextContent('1 of 1')
  readAgain()
  await expect.element(page.getByRole('status')).toHaveTextContent('1 of 2')
})

test('the next recording stays on the tab that it opens with', async () => {
  const recordings = ['t1', 't2'].map((id) => openRecording({ id }))
  const readers = recordings.map(() => fakeReaderPage())
  const draw = (index: number) =>
    inReader(<TranscriptFindReplace key={index} recording={recordings[index] as never} />, readers[index])
  const { rerender } = render(draw(0))
  await userEvent.keyboard('{Control>}h{/Control}')
  await expect.element(page.getByRole('textbox', { name: 'Find' })).toBeVisible()
  expect(readers[0]?.openTab).toHaveBeenCalledWith('transcript')
  rerender(draw(1))
  await expect.element(page.getByRole('textbox', { name: 'Find' })).not.toBeInTheDocument()
  expect(readers[1]?.openTab).not.toHaveBeenCalled()
})

test('the bar finds in the original, and leaves with it', async () => {
  const segments = ['Jon said hi.', 'Then Jon left.'].map((text, at) => ({
    text,
    start: at * 9000,
    end: at * 9000 + 900,
  }))
  const translatedSegments = segments.map((segment) => ({ ...segment, text: 'Jon, ja.' }))
  const recording = openRecording({ segments, translatedSegments, translatedTo: 'de' } as never)
  const showTranslation = () => showLanguage(recording.id, { key: 'saved', language: 'de' })
  showTranslation()
  render(
    inReader(
      <>
        <TranscriptFindReplace recording={recording} />
        <TranscriptTab recording={recording} />
      </>,
    ),
  )
  await expect.element(page.getByText('Jon, ja.').first()).toBeVisible()
  await userEvent.keyboard('{Control>}h{/Control}')
  await expect.element(page.getByText('Then Jon left.')).toBeVisible()
  await userEvent.keyboard('Jon')
  await expect.element(page.getByRole('status')).toHaveTextContent('1 of 2')
  showTranslation()
  await expect.element(page.getByRole('textbox', { name: 'Find' })).not.toBeInTheDocument()
})

test('what can be done with a line stands right below it', async () => {
  fakeCloud()
  open('t1', ['A', 'B'])
  const line = page.getByText('Jon said hi.')
  await line.tripleClick()
  await expect.element(button('Correct')).toBeVisible()
  const below =
    page.getByRole('toolbar').element().getBoundingClientRect().top - line.element().getBoundingClientRect().bottom
  expect(Math.abs(below)).toBeLessThan(20)
})

test('Escape lets go of the selected words, and only the next one is free for the page', async () => {
  fakeCloud()
  open('t1')
  await expect.element(page.getByText('Then Jon left.')).toBeVisible()
  const free: boolean[] = []
  const listening = new AbortController()
  onTestFinished(() => listening.abort())
  window.addEventListener('keydown', (event) => free.push(isFreeKey(event)), { signal: listening.signal })
  select(document.querySelector('[data-reader-text-line]'), 0, 3)
  await expect.element(button('Correct')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Correct')).not.toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  expect(free).toEqual([false, true])
})

test('a clip of the selected words is offered as soon as their sound is found', async () => {
  fakeCloud()
  let find = () => {}
  const found = new Promise<void>((resolve) => {
    find = resolve
  })
  fakeDesktop.handle(transcript.hasLocalAudio, () => found.then(() => ({ ok: true as const, hasLocal: true })))
  open('t1')
  await expect.element(page.getByText('Then Jon left.')).toBeVisible()
  select(document.querySelector('[data-reader-text-line]'), 0, 3)
  await expect.element(button('Correct')).toBeVisible()
  await expect.element(button('Save as a clip')).not.toBeInTheDocument()
  find()
  await expect.element(button('Save as a clip')).toBeVisible()
})

test('a word of the summary is replaced there and everywhere in the words', async () => {
  const cloud = fakeCloud()
  cloud.answer(REPLACE, json({ success: true, transcriptId: 't1', replacements: 2, summaryReplacements: 1 }))
  open('t1')
  select(document.querySelector('[data-reader-summary]'), 0, 3)
  await button('Correct').click()
  await userEvent.keyboard('John')
  await button('Replace all').click()
  await expect.poll(() => cloud.requestsOf(REPLACE).length).toBe(1)
  expect(await cloud.requestsOf(REPLACE)[0]?.json()).toMatchObject({ summary: true })
})

test('a name that the summary has only on screen is not offered to be replaced there', async () => {
  const speakers = [{ id: 'a', label: 'A', displayName: 'Jon' }]
  const segments = [{ text: 'Jon here.', speaker: 'A', start: 0, end: 900 }]
  const recording = openRecording({ id: 't1', segments, speakers, summaryMarkdown: 'Speaker A left.' })
  expect(recording.detail.summaryMarkdown).toBe('Jon left.')
  render(inReader(<TranscriptFindReplace recording={recording} />))
  await userEvent.keyboard('{Control>}h{/Control}Jon')
  await expect.element(button('Replace all')).toBeEnabled()
  await expect.element(page.getByText(/Also in the summary/)).not.toBeInTheDocument()
})

test('words are removed only on purpose', async () => {
  const cloud = fakeCloud()
  cloud.answer(REPLACE, json({ success: true, transcriptId: 't1', replacements: 2 }))
  open('t1')
  await expect.element(page.getByText('Then Jon left.')).toBeVisible()
  select(document.querySelector('[data-reader-text-line]'), 0, 3)
  await button('Correct').click()
  await userEvent.keyboard('{Enter}')
  await button('Replace all').click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('Remove 2 matches?')
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  expect(cloud.requestsOf(REPLACE)).toEqual([])
  await button('Replace all').click()
  await button('Remove').click()
  await expect.poll(() => cloud.requestsOf(REPLACE).length).toBe(1)
  expect(await cloud.requestsOf(REPLACE)[0]?.json()).toEqual({ find: 'Jon', replace: '', addToDictionary: false })
})

test('in a recording kept here the words are replaced here, and nothing is sent', async () => {
  const cloud = fakeCloud()
  const line = { index: 0, text: 'Jon said hi.', replacedBy: 'John said hi.' }
  const replaced = { lines: [{ ...line, words: [{ text: 'Jon', start: 0.25, end: 1.5 }] }], summary: [] }
  const corrected = { ok: true as const, replacements: 2, summaryReplacements: 1, replaced }
  const answers = [refusal('BUSY', 'It is being changed'), corrected]
  fakeDesktop.handle(spelling.replaceText, () => answers.shift() ?? corrected)
  render(<Toaster />)
  open('local:a')
  select(document.querySelector('[data-reader-text-line]'), 0, 3)
  await userEvent.keyboard('{Control>}h{/Control}')
  await userEvent.keyboard('jon')
  await expect.element(page.getByRole('status')).toHaveTextContent('1 of 2')
  await expect.poll(() => CSS.highlights.get('reader-find')?.size).toBe(2)
  await page.getByRole('textbox', { name: 'Replace with' }).fill('John')
  await button('Replace').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Try again in a moment')
  await page.getByRole('checkbox').click()
  await button('Replace all').click()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  const correction = { clientStagingId: 'a', find: 'jon', replace: 'John' }
  expect(fakeDesktop.callsOf(spelling.replaceText)).toEqual([
    [{ ...correction, occurrence: 0, matches: 2, summary: false }],
    [{ ...correction, summary: true }],
  ])
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('search')).not.toBeInTheDocument()
  fakeDesktop.handle(spelling.restoreText, () => ({ ok: true as const, restored: 1 }))
  await button('Undo').click()
  await expect.poll(() => fakeDesktop.callsOf(spelling.restoreText)).toEqual([[{ clientStagingId: 'a', ...replaced }]])
  expect(cloud.requestsOf()).toEqual([])

  const { undo } = await correctWords({ id: 'local:a', onlyHere: asStagingId('a') }, { find: 'Jon', replace: 'John' })
  fakeDesktop.handle(transcript.resolveTranscriptId, () => ({ transcriptId: 't1' }) as never)
  const restore = 'POST /transcripts/t1/text/restore'
  cloud.answer(restore, json({ success: true, restored: 1 }))
  undo?.onClick()
  await expect.poll(() => cloud.requestsOf(restore).length).toBe(1)
  expect(await cloud.requestsOf(restore)[0]?.json()).toMatchObject({ lines: [{ words: [{ start: 250, end: 1500 }] }] })
})
