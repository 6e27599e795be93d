import { postProcessing } from '@bridge/namespaces/post-processing'
import { type LocalTranslation, transcript } from '@bridge/namespaces/transcript'
import { queryClient } from '@renderer/lib/query-client'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { TurnTranslationSummary } from '@shared/cloud/translations'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { SECOND } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeMeetingAi } from '@test/pages/fake-meeting-ai'
import { inReader, openRecording } from '@test/pages/reader-page'
import { render, renderHook } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { MoreMenu } from '../frame/MoreMenu'
import { useFindBar } from '../text/find/find-bar-store'
import { TranscriptTab } from '../text/TranscriptTab'
import { useCopyMenu } from '../text/use-copy-menu'
import { alignFlatTranslationToSourceSegments, type SourceSegment } from './align-translation'
import {
  hasSavedTranslation,
  type LanguageTabsInput,
  landedTurns,
  languageTabs,
  percentDone,
  resolveActiveTab,
  savedTranslationLanguage,
} from './language-tabs'
import { ReaderTranscriptLanguages } from './ReaderTranscriptLanguages'
import { NEWEST_TRANSLATION, showLanguage, useShownLanguage } from './shown-language'
import { TranslateDialog } from './TranslateDialog'
import { useFinishedTranslation } from './use-finished-translation'
import { useLanguageTabs } from './use-language-tabs'
import { localTranslationsKey, useLocalTranslations, useReaderTranslations } from './use-reader-translations'

const words = (count: number, word = 'w') => Array.from({ length: count }, () => word).join(' ')

test.each<{ name: string; source: SourceSegment[]; text: string | null; texts: string[] | undefined }>([
  { name: 'nothing', source: [{ text: 'a' }], text: ' \n', texts: undefined },
  { name: 'no words to go by', source: [{ text: ' ' }], text: 'a', texts: undefined },
  {
    name: 'two and four words',
    source: [{ text: 'a b' }, { text: 'a b c d' }],
    text: '1 2\n3 4 5 6',
    texts: ['1 2', '3 4 5 6'],
  },
  {
    name: 'a list of words',
    source: [
      { text: 'a b', words: [1, 2, 3, 4] },
      { text: 'a b c d e', words: [1, 2] },
    ],
    text: '1 2 3 4 5 6',
    texts: ['1 2 3 4', '5 6'],
  },
  {
    name: 'the rest',
    source: [{ text: 'a' }, { text: 'b' }, { text: 'c' }],
    text: '1 2 3 4',
    texts: ['1', '2', '3 4'],
  },
  {
    name: 'a share just under a word',
    source: [{ text: words(15) }, { text: words(7) }],
    text: words(22),
    texts: [words(14), words(8)],
  },
])('a flat translation is spread over $name', ({ source, text, texts }) => {
  expect(alignFlatTranslationToSourceSegments(source, text)?.map((line) => line.text)).toEqual(texts)
})

test('an aligned line has the time and speaker of its source, where there are any', () => {
  const source = [
    { text: 'hi', start: 0, end: 2, speaker: 'A' },
    { text: 'yo', speaker: '' },
  ]
  expect(alignFlatTranslationToSourceSegments(source, 'hola oye')).toEqual([
    { text: 'hola', start: 0, end: 2, speaker: 'A' },
    { text: 'oye' },
  ])
})

test('a transcript counts as translated when its language is not the one that was spoken', () => {
  const saved = (translatedTo: string | null, language: string | null, originalText: string | null = null) =>
    hasSavedTranslation({ translatedTo, language, originalText })
  expect([saved(null, 'en'), saved('en', 'en_us'), saved('', null)]).toEqual([false, false, false])
  expect([saved('fr', 'en'), saved('fr', null), saved(null, 'en', 'Hi')]).toEqual([true, true, true])
  const codes = [savedTranslationLanguage('fr', null), savedTranslationLanguage('pt-BR', null)]
  expect([...codes, savedTranslationLanguage(' ', 'Spanish'), savedTranslationLanguage('zz-x', null)]).toEqual([
    'fr',
    'pt',
    'es',
    null,
  ])
})

const cloudOf = (language: string, changes: Partial<TurnTranslationSummary> = {}): TurnTranslationSummary => ({
  id: language,
  language,
  status: 'ready',
  doneTurns: 1,
  totalTurns: 1,
  updatedAt: new Date(1000).toISOString(),
  ...changes,
})

test.each<{ name: string; input: Partial<LanguageTabsInput>; kinds: string[] }>([
  {
    name: 'only the original',
    input: { cloud: [cloudOf('en_us')], local: [{ language: 'en', updatedAt: 1 }] },
    kinds: [],
  },
  {
    name: 'the newer one, from here',
    input: { cloud: [cloudOf('de')], local: [{ language: 'de', updatedAt: 1000 }] },
    kinds: ['local de'],
  },
  {
    name: 'the newer one, from the cloud',
    input: { cloud: [cloudOf('de')], local: [{ language: 'de', updatedAt: 999 }] },
    kinds: ['cloud de'],
  },
  {
    name: 'the one that is being made',
    input: { cloud: [cloudOf('de', { status: 'running' })], local: [{ language: 'de', updatedAt: 9e9 }] },
    kinds: ['cloud de'],
  },
  {
    name: 'the saved one in another language',
    input: { cloud: [cloudOf('de')], saved: { language: 'fr' } },
    kinds: ['cloud de', 'saved fr'],
  },
  {
    name: 'not the saved one in the same language',
    input: { cloud: [cloudOf('fr')], saved: { language: 'fr' } },
    kinds: ['cloud fr'],
  },
  {
    name: 'a saved one in an unknown language',
    input: { cloud: [cloudOf('fr')], saved: { language: null } },
    kinds: ['cloud fr', 'saved null'],
  },
])('the tabs are $name', ({ input, kinds }) => {
  const tabs = languageTabs({ sourceLanguage: 'English', cloud: [], local: [], saved: null, ...input })
  expect(tabs.map(({ kind, language }) => `${kind} ${language}`)).toEqual(['original en', ...kinds])
})

test('a language stays shown when its text moves to another tab, and only a finished one is at 100 %', () => {
  const tabs = languageTabs({ sourceLanguage: 'en', cloud: [cloudOf('de')], local: [], saved: null })
  const keys = [resolveActiveTab(tabs, 'local:de', 'de'), resolveActiveTab(tabs, 'local:fr', 'fr')]
  expect(keys.map(({ kind }) => kind)).toEqual(['cloud', 'original'])
  const running = { status: 'running', doneTurns: 199, totalTurns: 200 } as const
  expect([percentDone(cloudOf('de', running)), percentDone(cloudOf('de', { ...running, totalTurns: 0 }))]).toEqual([
    99, 0,
  ])
  const turn = (text: string | null) => ({ start: 0, end: 1, speaker: null, text })
  expect(landedTurns([turn('a'), turn(''), turn('c')])).toEqual([turn('a')])
})

test('a translation that the cloud cannot finish shows what there is, and goes on when asked to', async () => {
  await storeSession()
  const cloud = fakeCloud()
  const failed = cloudOf('de', { status: 'failed', doneTurns: 1, totalTurns: 2 })
  const turns = [
    { start: 1, end: 2, speaker: 'A', text: 'Hallo' },
    { start: 3, end: 4, speaker: 'A', text: null },
  ]
  cloud.answer('GET /transcripts/t1/turn-translations?', json({ translations: [failed], canCreate: true }))
  cloud.answer('GET /transcripts/t1/turn-translations/de', json({ translation: { ...failed, turns } }))
  cloud.answer('DELETE /transcripts/t1/turn-translations/de', json({ success: true }))
  render(
    inReader(
      <ReaderTranscriptLanguages
        transcriptId="t1"
        text={{ segments: [] }}
        sourceLanguage="en"
        canManageCloud
        saved={null}
        original="Hello there"
        savedBody={null}
        renderTurns={(turns) => turns.map(({ text, start }) => `${text} at ${start}`)}
      />,
    ),
  )
  await expect.element(page.getByText('Hello there')).toBeVisible()
  await page.getByRole('tab', { name: 'German' }).click()
  await expect.element(page.getByText('Hallo at 1000')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Go on' })).toBeVisible()
  cloud.answer('GET /transcripts/t1/turn-translations?', json({ translations: [] }))
  await page.getByRole('button', { name: 'Remove the translation into German' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await expect.element(page.getByRole('tab')).not.toBeInTheDocument()
  await expect.element(page.getByText('Hello there')).toBeVisible()
})

const FINISHED = {
  queueItemId: 'q',
  status: 'completed' as const,
  progressPct: 100,
  errorMessage: null,
  displayName: null,
  result: { ok: true as const, appliedToggles: ['translation' as const], processedText: 'Hallo' },
}

test('a translation that this computer has finished is shown, but not while words are corrected', async () => {
  fakeDesktop.handle(transcript.listLocalTranslations, () => ({ ok: true as const, translations: [] }))
  renderHook(() => useFinishedTranslation(openRecording({ id: 't1' })))
  const shown = new Set<string>()
  renderHook(() => shown.add(useShownLanguage('t1').key))
  const finish = (transcriptId: string, targetLanguage: string) =>
    fakeDesktop.push(postProcessing.onStatus, { ...FINISHED, transcriptId, targetLanguage })
  finish('local:a', 'French')
  useFindBar.getState().open()
  finish('t1', 'Spanish')
  useFindBar.getState().close()
  finish('t1', 'German')
  await expect.poll(() => [...shown]).toContain('local:de')
  expect(shown).not.toContain('local:es')
})

function Transcript({ recording }: { recording: OpenRecording }) {
  useFinishedTranslation(recording)
  return (
    <div data-reader-transcript-scroll style={{ height: 400, overflow: 'auto' }}>
      <TranscriptTab recording={recording} />
    </div>
  )
}

test('the first translation leaves a half-typed name alone, and the next one shows the moment that is read', async () => {
  const segments = Array.from({ length: 60 }, (_, index) => {
    return { text: `Line ${index}.`, speaker: 'A', start: index * 9000, end: index * 9000 + 900 }
  })
  const translations: LocalTranslation[] = []
  fakeDesktop.handle(transcript.listLocalTranslations, () => ({ ok: true as const, translations: [...translations] }))
  const finish = (language: string, targetLanguage: string) => {
    const translatedSegments = segments.map(({ text, start, end }) => {
      return { text: `${language}: ${text} ${words(99)}`, start: start / SECOND, end: end / SECOND }
    })
    const made = { recordingId: 'local:a', language, translatedText: '', translatedSegments, model: null }
    translations.push({ ...made, createdAt: 1, updatedAt: 1 })
    fakeDesktop.push(postProcessing.onStatus, { ...FINISHED, transcriptId: 'local:a', targetLanguage })
  }
  const recording = openRecording({ segments, speakers: [{ id: 'A', label: 'A', displayName: 'Priya' }] })
  render(inReader(<Transcript recording={recording} />))
  await page.getByRole('button', { name: 'Priya' }).first().click()
  await page.getByRole('menuitem', { name: 'Rename Priya' }).click()
  const name = page.getByRole('textbox', { name: 'Name of the speaker' })
  await name.fill('Aik')
  finish('de', 'German')
  await expect.element(page.getByRole('tab', { name: 'German' })).toBeVisible()
  await expect.element(name).toHaveValue('Aik')

  await userEvent.keyboard('{Escape}')
  const line = page.getByText('Line 40.')
  line.element().scrollIntoView()
  await expect.element(line).toBeInViewport()
  finish('fr', 'French')
  await expect.element(page.getByText('fr: Line 40.')).toBeInViewport()
})

function CopyMenu({ recording }: { recording: OpenRecording }) {
  return <MoreMenu parts={[useCopyMenu(recording)]} />
}

test('the transcript is copied as it was said, whatever language is on show', async () => {
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  onTestFinished(() => copied.mockRestore())
  const segments = [{ text: 'Yes.', start: 5000, end: 5500, speaker: 'A' }]
  const detail = { id: 't1', language: 'en', segments, speakers: [{ id: 'a', label: 'A', displayName: 'Priya' }] }
  showLanguage('t1', { key: 'cloud:fr', language: 'fr' })
  render(inReader(<CopyMenu recording={openRecording(detail)} />))
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Copy' }).click()
  await expect.poll(() => copied.mock.lastCall).toEqual(['Priya (00:00:05): Yes.'])
})

test('what was translated while another page was open is there at once', async () => {
  const made = { recordingId: 't1', language: 'de', translatedText: 'Hallo', translatedSegments: null, model: null }
  const translations = [{ ...made, createdAt: 1, updatedAt: 1 }]
  fakeDesktop.handle(transcript.listLocalTranslations, () => ({ ok: true as const, translations }))
  queryClient.setQueryData(localTranslationsKey('t1'), [])
  const { result } = renderHook(() => useLocalTranslations('t1'))
  await expect.poll(() => result.current).toEqual(translations)
})

test('the language on show is one that there is, also from a link to the newest translation', async () => {
  fakeDesktop.handle(transcript.listLocalTranslations, () => ({ ok: true as const, translations: [] }))
  showLanguage('local:a', { key: NEWEST_TRANSLATION, language: null })
  const recording = { transcriptId: 'local:a', text: { segments: [] }, sourceLanguage: 'en' }
  const shownOf = (saved: { language: string } | null) =>
    renderHook(() => useLanguageTabs({ ...recording, saved })).result.current.active
  expect([shownOf({ language: 'de' }), shownOf(null)]).toMatchObject([{ kind: 'saved' }, { kind: 'original' }])
})

test('a translation that this computer made of a text in the account goes when that text is replaced', async () => {
  const { cloud } = await fakeMeetingAi()
  cloud.answer('GET /transcripts/t1/turn-translations?', json({ translations: [] }))
  const translatedSegments = [0, 1, 2].map((start) => ({ text: 'Ja.', start, end: start + 0.9 }))
  const made = { recordingId: 't1', language: 'de', translatedText: 'Ja.', translatedSegments, model: null }
  const translations = [{ ...made, createdAt: 1, updatedAt: 1 }]
  fakeDesktop.handle(transcript.listLocalTranslations, () => ({ ok: true as const, translations }))
  const tabsOf = (...starts: number[]) => {
    const segments = starts.map((start) => ({ text: 'Yes.', start, end: start + 900 }))
    const recording = { transcriptId: 't1', text: { segments }, sourceLanguage: 'en', saved: null }
    return renderHook(() => useLanguageTabs(recording).tabs.map(({ kind }) => kind)).result
  }
  // A change under a trim has moved the second line a little.
  const corrected = tabsOf(0, 1010, 2000)
  await expect.poll(() => corrected.current).toEqual(['original', 'local'])
  expect(tabsOf(0, 1200, 2300).current).toEqual(['original'])
})

test('a translation that the service refuses says what to do', async () => {
  const { cloud } = await fakeMeetingAi()
  const refusal = { error: FAILURE_SENTENCES.cloudModelMissing, code: 'AI_UNAVAILABLE' }
  cloud.answer('GET /transcripts/t1/turn-translations?', json({ translations: [] }))
  cloud.answer('POST /transcripts/t1/turn-translations', () => Response.json(refusal, { status: 409 }))
  const toasts = watchToasts()
  const { result } = renderHook(() => useReaderTranslations('t1'))
  await result.current.start('de')
  expect(toasts()).toEqual([expect.stringContaining('Download one in Settings, Local Mode.')])
})

test('a language that would get no tab of its own is not offered', async () => {
  render(<TranslateDialog taken={['en', 'de']} onClose={() => {}} onStart={() => {}} />)
  await page.getByRole('combobox').click()
  await expect.element(page.getByRole('option', { name: 'French' })).toBeVisible()
  expect(page.getByRole('option', { name: /English|German/ }).all()).toEqual([])
})
