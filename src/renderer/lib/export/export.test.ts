import { file } from '@bridge/namespaces/file'
import { type LocalFallbackSummary, transcript } from '@bridge/namespaces/transcript'
import { asStagingId } from '@shared/ids'
import { fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { openRecording } from '@test/pages/reader-page'
import { watchToasts } from '@test/pages/toasts'
import { afterEach, expect, test, vi } from 'vitest'
import { buildExportContentFromDetail, readMoreForExport } from './content'
import { buildDesktopEmailRecap, copyRecapForEmail, inlineHtml } from './email-recap'
import {
  actionItemsRecapMarkdown,
  attendeeEmails,
  buildFollowUpEmail,
  followUpDataOf,
  MAILTO_MAX_LENGTH,
  planFollowUp,
  type ShareRecapData,
  shareRecapSource,
} from './follow-up'
import { moveSection, readPrefs, writePrefs } from './preferences'
import { saveExport } from './save'

const CONTENT = { title: 'Plan', segments: [{ start: 4000, end: 5000, text: 'Hello', speaker: 'Ann' }] }
const ITEMS = [
  { action: 'Send | deck', owner: '**Ann**', due: 'Friday' },
  { action: 'Call', owner: 'Unassigned', due: 'Not specified' },
  { action: ' ', owner: null, due: null },
]

afterEach(() => vi.restoreAllMocks())

test('a recap holds the few lines that matter, and loads nothing', () => {
  const summary = `Intro ![x](https://example.com/p.png)
**Key Takeaways:**
<!--ai-start-->
- **One** & only
  - detail
- Two
**Details**
- Three`
  const { html, text } = buildDesktopEmailRecap({
    ...CONTENT,
    title: '<b>Plan',
    duration: 3900,
    recap: 'All *good*.',
    summary,
    actions:
      '- **Ann**: Send the deck | Due: Friday | Priority: High\n- ↳ Context: none\n- [ ] Call | Due: Not specified',
    notes: '## Mine\n- a\nb',
  })
  expect(text).toBe(`<b>Plan
1 hr 5 min

All good.

Key takeaways:
- One & only
- Two

Action items:
- Ann: Send the deck (Friday)
- Call

Notes:
Mine
- a
b

Written with Quorvel`)
  expect(html).toContain('&lt;b&gt;Plan')
  expect(html).toContain('<strong>One</strong> &amp; only')
  expect(html).not.toMatch(/<img|<a /)
})

test.each([
  ['**a** __b__ *c* `d` [e](http://f) ![g](http://h)', '<strong>a</strong> <strong>b</strong> <em>c</em> d e g'],
  ['2 * 3 * 4 <i>', '2 * 3 * 4 &lt;i&gt;'],
])('%s in an e-mail', (markdown, html) => {
  expect(inlineHtml(markdown)).toBe(html)
})

test('the recap is copied as rich text, as plain text where that is refused, and a failure is told', async () => {
  const toasts = watchToasts()
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValueOnce()
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  expect(await copyRecapForEmail(Promise.resolve(CONTENT))).toBe(true)
  const html = await write.mock.lastCall?.[0][0]?.getType('text/html')
  expect(await html?.text()).toContain('Plan')

  write.mockRejectedValue(new Error('denied'))
  expect(await copyRecapForEmail(CONTENT)).toBe(true)
  expect(writeText.mock.lastCall?.[0]).toMatch(/^Plan\n/)

  expect(await copyRecapForEmail(Promise.reject(new Error('gone')))).toBe(false)
  expect(toasts().map((toast) => toast.split(':')[0])).toEqual(['success', 'success', 'error'])
})

test('a meeting past midnight has the date of its start, as in the reader', () => {
  const recording = openRecording({ createdAt: '2026-03-02T00:10:00Z', duration: 1200, sourceType: 'meeting' })
  const dates = [buildExportContentFromDetail(recording.detail, 'Late').date, followUpDataOf(recording).date]
  expect(new Set(dates)).toEqual(new Set(['2026-03-01T23:50:00.000Z']))
})

test('a shared recap names owners and dates, and an address only when there is a link', () => {
  expect(actionItemsRecapMarkdown(ITEMS)).toBe('- **Ann**: Send, deck | Due: Friday\n- Call | Due: Not specified')
  const data = { title: 'Plan', recap: 'Good.', actionItems: ITEMS }
  const textOf = (shared: ShareRecapData) => buildDesktopEmailRecap(shareRecapSource(shared)).text
  expect(textOf(data)).toMatch(/^Plan\n\nGood\.\n\nAction items:\n- Ann: Send, deck \(Friday\)\n- Call\n/)
  expect(textOf(data)).not.toMatch(/http|specified/)
  expect(textOf({ ...data, link: 'https://q.example/1' })).toContain('https://q.example/1')
  const stored = { ...data, actionItems: [], actionItemsMarkdown: '- **Bo**: Call | Due: Monday' }
  expect(textOf(stored)).toContain('- Bo: Call (Monday)')
})

test('a follow-up goes to the people invited, once each and nobody else', () => {
  const attendees = ['Ann <ANN@x.example>', 'ann@x.example', 'Meeting room <r1@x.example>', 'me@x.example', 'Bo']
  expect(attendeeEmails([...attendees, 'evil@y.example?bcc=z@y.example'], ' Me@x.example ')).toEqual([
    'ann@x.example',
    'evil@y.example',
  ])
})

test('a draft that is too long for a link loses its body first, then its addresses', () => {
  const email = buildFollowUpEmail({ title: 'A & B', decisions: ['Ship'], actionItems: ITEMS })
  const short = planFollowUp(email, ['a+b@x.example', 'c@x.example'])
  expect(short.copyBody).toBe(false)
  expect(short.url).toMatch(
    /^mailto:a%2Bb@x\.example,c@x\.example\?subject=Follow-up%3A%20A%20%26%20B&body=A%20%26%20B/,
  )
  expect(new URL(short.url).searchParams.get('body')).toContain('- Ship\r\n')

  const long = { ...email, text: 'word '.repeat(1000) }
  expect(planFollowUp(long, ['c@x.example'])).toEqual({
    url: 'mailto:c@x.example?subject=Follow-up%3A%20A%20%26%20B',
    copyBody: true,
  })
  const many = Array.from({ length: 200 }, (_, index) => `person${index}@x.example`)
  const plan = planFollowUp(long, many)
  expect(plan.url).toBe('mailto:?subject=Follow-up%3A%20A%20%26%20B')
  expect(plan.url.length).toBeLessThan(MAILTO_MAX_LENGTH)
})

test('damaged preferences give way one by one', () => {
  const store = (value: object) => writePrefs(value as ReturnType<typeof readPrefs>)
  const defaults = readPrefs()
  expect(defaults).toMatchObject({ format: 'pdf', timestamps: 'paragraph', enabled: { transcript: true } })
  store({
    format: 'xls',
    order: ['summary', 'summary', 'topics', 'actions', 'chapters', 'transcript'],
    timestamps: '5m',
  })
  expect(readPrefs()).toEqual({ ...defaults, timestamps: '5m' })
  store({ format: 'srt', order: defaults.order.toReversed(), enabled: { transcript: false, summary: 'yes' } })
  expect(readPrefs()).toEqual({
    ...defaults,
    format: 'srt',
    order: defaults.order.toReversed(),
    enabled: { ...defaults.enabled, transcript: false },
  })
  localStorage.clear()
})

test('a moved section lands right before the one under the pointer', () => {
  const order = ['summary', 'actions', 'topics', 'transcript'] as const
  expect(moveSection(order, 'summary', 'topics')).toEqual(['actions', 'summary', 'topics', 'transcript'])
  expect(moveSection(order, 'transcript', 'summary')).toEqual(['transcript', 'summary', 'actions', 'topics'])
  expect(moveSection(order, 'topics', 'topics')).toBe(order)
})

function setUpSave(filePath?: string) {
  const cloud = fakeCloud()
  cloud.answer('GET /transcripts/t1/export', () => new Response('from the cloud'))
  cloud.answer('PATCH /onboarding/checklist', json({}))
  fakeDesktop.handle(file.showSaveDialog, () => (filePath ? { canceled: false, filePath } : { canceled: true }))
  fakeDesktop.handle(file.write, () => ({ success: true as const }))
  fakeDesktop.handle(file.htmlToPdf, () => ({ success: true as const, data: 'UERG' }))
  return { cloud, toasts: watchToasts() }
}

test('a recording on this computer is written here, without a word to the cloud about it', async () => {
  await storeSession()
  const { cloud, toasts } = setUpSave('/home/mara/Plan.txt')
  const request = { transcriptId: 'local:a', name: 'Plan', localContent: CONTENT }
  expect(await saveExport({ ...request, format: 'txt' })).toBe('saved')
  expect(await saveExport({ ...request, format: 'pdf' })).toBe('saved')
  expect(await saveExport({ ...request, format: 'docx' })).toBe('saved')
  const [text, pdf, word] = fakeDesktop.callsOf(file.write).map(([written]) => written)
  expect(text).toMatchObject({ encoding: 'utf-8', content: expect.stringContaining('Ann (00:00:04): Hello') })
  expect([pdf, word]).toMatchObject([{ encoding: 'base64', content: 'UERG' }, { encoding: 'base64' }])
  expect(toasts()).toContain('success: Text file saved. Plan.txt')

  const error = "EBUSY: resource busy or locked, rename 'draft' -> 'Plan.txt'"
  fakeDesktop.handle(file.write, () => ({ success: false as const, error }))
  expect(await saveExport({ ...request, format: 'txt' })).toBe('failed')
  expect(toasts().at(-1)).toContain('open in another program')
  expect(await saveExport({ ...request, format: 'pptx' })).toBe('failed')
  expect(await saveExport({ ...request, format: 'txt', localContent: null })).toBe('failed')
  await expect.poll(() => cloud.requestsOf('PATCH /onboarding/checklist')).toHaveLength(3)
  expect(cloud.requestsOf('GET')).toEqual([])
})

test('a recording in the cloud is built there, and a closed dialog is no failure', async () => {
  await storeSession()
  const { cloud, toasts } = setUpSave('/home/mara/Plan.pdf')
  const request = { transcriptId: 't1', name: ' ', format: 'pdf' as const, options: { includeTopics: true } }
  expect(await saveExport(request)).toBe('saved')
  const { searchParams } = new URL(cloud.requestsOf('GET /transcripts/t1/export')[0]?.url ?? '')
  expect(Object.fromEntries(searchParams)).toMatchObject({ includeTopics: 'true', mediaFileName: 'Untitled recording' })

  cloud.answer('GET /transcripts/t1/export', json({ error: 'Broken' }, 500))
  expect(await saveExport(request)).toBe('failed')
  expect(toasts().at(-1)).toMatch(/^error: The PDF file was not saved/)

  cloud.answer('GET /transcripts/t1/export', unreachable)
  expect(await saveExport(request)).toBe('failed')
  expect(await saveExport({ ...request, format: 'txt', localContent: CONTENT })).toBe('saved')
  expect(fakeDesktop.callsOf(file.write).at(-1)?.[0].content).toContain('Ann (00:00:04): Hello')

  // The service lacks what a model here has just written, and would leave it out.
  const late = { clientStagingId: asStagingId('s1'), summary: null, chapters: [] }
  fakeDesktop.handle(transcript.getLateWriting, () => late)
  const asked = cloud.requestsOf('GET /transcripts/t1/export').length
  expect(await saveExport({ ...request, format: 'md', localContent: CONTENT })).toBe('saved')
  expect(cloud.requestsOf('GET /transcripts/t1/export')).toHaveLength(asked)

  fakeDesktop.handle(file.showSaveDialog, () => ({ canceled: true }))
  const before = toasts().length
  expect(await saveExport(request)).toBe('canceled')
  expect(
    toasts()
      .slice(before)
      .every((toast) => toast.startsWith('loading')),
  ).toBe(true)
})

test('notes that have been in the cloud are exported from there: the copy on this computer is older', async () => {
  await storeSession()
  const notes = { contentMarkdown: 'Edited\n\n[screenshot]' }
  const cleared = { contentMarkdown: '' }
  fakeCloud().answer('GET /transcripts/t1/notes', json({ notes }), json({ notes: cleared }), json({ notes: null }))
  fakeDesktop.handle(transcript.getLocalFallbackSummary, () => ({ originalContent: 'Typed' }) as LocalFallbackSummary)
  expect(await readMoreForExport('t1')).toMatchObject({ notes: 'Edited' })
  expect((await readMoreForExport('t1')).notes).toBeFalsy()
  expect(await readMoreForExport('t1')).toMatchObject({ notes: 'Typed' })
  expect(await readMoreForExport('local:a')).toMatchObject({ notes: 'Typed' })
})
