/*
 * Runs the chat tab of a recording in a browser page against a faked desktop, cloud and local
 * model, and checks what the person sees and which requests leave. Each test first lays down the
 * replies, then renders the tab, asks through the text field or a handed-over question, and waits
 * for the words on the page. The stored local messages are shared through one variable that is
 * emptied before each test. Recordings kept here must leave the cloud's request list empty, and
 * those in the cloud go through history, session and answer stream. The last table checks the
 * default choice without a page.
 */
import { cache } from '@bridge/namespaces/cache'
import type { LocalChatMessageRow } from '@bridge/namespaces/local-chat'
import { localChat } from '@bridge/namespaces/local-chat'
import { type LocalWorkSnapshot, offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { offlineModels } from '@bridge/namespaces/offline/models'
import { type LocalLlmRunResult, offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import { languageStore } from '@renderer/lib/i18n/runtime'
import { LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { queryClient } from '@renderer/lib/query-client'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { continueInRecording, conversationOf } from '@renderer/meeting/ai/ask/conversation'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { ChatStreamEvent, Citation } from '@shared/cloud/ai-chat'
import { deferred } from '@shared/deferred'
import { eventStream } from '@test/pages/event-streams'
import { json } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode, LLM } from '@test/pages/fake-local-mode'
import { fakeMeetingAi } from '@test/pages/fake-meeting-ai'
import { fakeReaderPage, inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { useState } from 'react'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ChatTab } from './ChatTab'
import { defaultRecordingChatChoice } from './choice'

const HISTORY = 'GET /transcribe/m1/chat'
const CREATE = 'POST /ai-chat/sessions'
const ASK = 'POST /ai-chat/sessions/c1/messages/stream'

const chat = page.getByRole('region', { name: 'Questions and answers' })
const field = page.getByRole('textbox', { name: 'Your question' })
const ask = (question: string) => userEvent.type(field, `${question}{Enter}`)
/**
 * Null or undefined while the link is not there, so the tests poll it until the chat has an id.
 */
const inAsk = () => page.getByRole('link', { name: 'Open in Ask' }).query()?.getAttribute('href')
/**
 * One data line for each event, which is how the faked stream carries them.
 */
const events = (...sent: ChatStreamEvent[]) => sent.map((event) => `data: ${JSON.stringify(event)}\n`).join('')
const content = (text: string): ChatStreamEvent => ({ type: 'content', content: text })

/**
 * The handlers below read this variable when they are called, so a test may assign a new array
 * before it renders and the chat then opens with those rows.
 */
let kept: LocalChatMessageRow[]

beforeEach(() => {
  kept = []
  fakeDesktop.handle(localChat.listMessages, () => kept)
  fakeDesktop.handle(localChat.appendMessage, ({ id, role, content }) => {
    // Stored rows have to come back on the next read, or a reread of the history would take the
    // messages off the page.
    kept.push({ id, role, content, created_at: Date.now() } as LocalChatMessageRow)
    return { messageId: `${kept.length}` }
  })
})

/** The page hands a question over once. */
function WithQuestion({ question, recording, reader = fakeReaderPage() }: WithQuestionProps) {
  // Taking the question sets it to null, so a later render finds nothing to ask and the same
  // question is not sent twice.
  const [waiting, setWaiting] = useState<string | null>(question)
  const page = { ...reader, question: waiting, takeQuestion: () => setWaiting(null) }
  return inReader(<ChatTab recording={recording} />, page)
}

interface WithQuestionProps {
  question: string
  recording: OpenRecording
  reader?: ReturnType<typeof fakeReaderPage>
}

/**
 * A recording that the cloud may be asked about: t1 names it in a new session, and m1 is the id
 * under which its history is read.
 */
const inCloud = () => openRecording({ id: 't1', mediaId: 'm1', syncScope: 'everything' })

// Covers two reasons for staying local: a recording without a cloud copy, and one that has cloud
// ids but is private.
test('a recording that is kept here is asked about on this computer alone, and its moments are played', async () => {
  const ai = await fakeMeetingAi()
  ai.modelAnswers('The budget is done [0:05].')
  const reader = fakeReaderPage()
  render(<WithQuestion question="Is it done?" recording={openRecording()} reader={reader} />)
  // The [0:05] of the model's answer is shown as the citation number 1, not as text.
  await expect.element(chat).toHaveTextContent(/Is it done\?.*The budget is done 1/)
  expect(ai.jobs()).toMatchObject([
    { op: 'ask', clientStagingId: 'a', transcript: expect.stringContaining('[0:05] Speaker A: At 5.') },
  ])
  // The id is encoded for the address: %3A is a colon, so it begins with
  // local:transcript-chat:local:a: and goes on with a part that is left open here.
  await expect.poll(inAsk).toMatch(/^\/ask\/local%3Atranscript-chat%3Alocal%3Aa%3A/)
  await page.getByRole('button', { name: 'Play 0:05', exact: true }).click()
  expect(reader.showMoment).toHaveBeenCalledWith(5)
  expect(reader.play).toHaveBeenCalled()

  // The ids look like those of a cloud recording; the private scope alone has to keep the question
  // here.
  const privateRecording = openRecording({ id: 't2', mediaId: 'm2', syncScope: 'private' })
  render(<WithQuestion question="And now?" recording={privateRecording} />)
  await expect.poll(() => ai.jobs().length).toBe(2)
  // Checked after both questions, so neither may have caused even a read of a cloud history.
  expect(ai.cloud.requestsOf()).toEqual([])
})

test('a question without an answer stays, and the model does not read it with the next one', async () => {
  const ai = await fakeMeetingAi()
  ai.modelAnswers('On Friday.')
  // A lone question from an earlier visit, with no assistant row after it, is what makes the page
  // offer to ask again.
  kept = [{ id: 'q', role: 'user', content: 'Who was late?', created_at: 1 } as LocalChatMessageRow]
  render(inReader(<ChatTab recording={openRecording()} />))
  await expect.element(page.getByRole('button', { name: 'Ask again' })).toBeVisible()
  await ask('When?')
  await expect.element(chat).toHaveTextContent(/Who was late\?When\?On Friday/)
  // Matching an array also checks its length: exactly one job ran, so opening the chat did not ask
  // the old question by itself.
  expect(ai.jobs()).toMatchObject([{ question: 'When?' }])
})

test('a cloud answer arrives letter by letter, is kept by the service, and its citation leads to the moment', async () => {
  const { cloud } = await fakeMeetingAi()
  const citation = { transcriptId: 't1', transcriptTitle: 'Budget', startMs: 20_000, endMs: 1, refNumber: 1 }
  const answer = {
    id: 'a',
    role: 'assistant' as const,
    content: 'Día tras día [1]',
    createdAt: new Date().toISOString(),
  }
  const asked = { role: 'user', content: 'When?', createdAt: answer.createdAt }
  const usage = { citations: [citation as Citation] }
  // The first reply serves the opening of the tab, the second the reread after the answer, which
  // brings the citation that the stream's final message lacks.
  cloud.answer(
    HISTORY,
    json({ session: null, messages: [] }),
    json({ session: { id: 'c1' }, messages: [asked, { ...answer, usage }] }),
  )
  const done = { type: 'done', assistantMessage: answer, userMessage: { id: 'q' } } as const
  // The comment line and the event of an unknown type must both be passed over; neither may end
  // the answer or show up in it.
  cloud.answer(
    ASK,
    eventStream(`: waiting\n\ndata: {"type":"later"}\n${events(content('Día '), content('tras día [1]'), done)}`),
  )
  // After the route that is longer, which also begins so.
  cloud.answer(CREATE, json({ chatSessionId: 'c1' }))
  const reader = fakeReaderPage()
  render(inReader(<ChatTab recording={inCloud()} />, reader))
  await ask('When?')
  await expect.element(chat).toHaveTextContent(/When\?Día tras día 1/)
  // With no session in the history, one is created for this recording, and without a stored choice
  // its profile is thorough.
  expect(await cloud.requestsOf(CREATE)[0]?.json()).toEqual({ transcriptIds: ['t1'], modelProfile: 'thorough' })
  await expect.poll(inAsk).toBe('/ask/c1')
  await page.getByRole('button', { name: 'Source 1: play 0:20' }).click()
  // The citation's 20,000 milliseconds reach the reader as 20 seconds, the unit that showMoment
  // takes.
  expect(reader.showMoment).toHaveBeenCalledWith(20)
})

// Each row gives the name, the reply to the question and the words of the alert. The first two
// differ in how the stream ends, by an error or quietly without a final event, yet the person is
// told the same.
test.each([
  ['breaks off', eventStream(events(content('Half')), 'break'), 'before the answer was complete'],
  ['ends too early', eventStream(events(content('Half'))), 'before the answer was complete'],
  ['is refused', json({ error: 'Download a model.', code: 'AI_UNAVAILABLE' }, 409), 'Download a model.'],
  ['reports a failure', eventStream(events({ type: 'error', error: 'The model failed' })), 'The model failed'],
])('a question whose answer %s stays, and is asked again', async (_, answer, expected) => {
  const { cloud } = await fakeMeetingAi()
  // It was asked and answered before.
  const said = (role: string, content: string) => ({ role, content, createdAt: '2026-01-01T00:00:00Z' })
  // The history already holds an answered question with the same words, so the failed one can't be
  // recognised by its text alone.
  cloud.answer(
    HISTORY,
    json({ session: { id: 'c1' }, messages: [said('user', 'When?'), said('assistant', 'In May.')] }),
  )
  cloud.answer(ASK, answer)
  render(inReader(<ChatTab recording={inCloud()} />))
  await ask('When?')
  await expect.element(page.getByRole('alert')).toHaveTextContent(expected)
  // The service's history lacks the failed question. Reading it again must not remove that
  // question from the page.
  await queryClient.refetchQueries()
  // One is the answered question from the history, the other the failed one.
  await expect.poll(() => page.getByText('When?').elements()).toHaveLength(2)
  await page.getByRole('button', { name: 'Ask again' }).click()
  await expect.poll(() => cloud.requestsOf(ASK).length).toBe(2)
  // Asking again takes the place of the failed question: two stay on the page where a plain second
  // send would make three.
  await expect.poll(() => page.getByText('When?').elements()).toHaveLength(2)
})

test('a failure that the service reports in English is told by its kind in another language', async () => {
  // Registered before the language is changed, so that the store is put back even if the test
  // fails and later tests find their English words.
  onTestFinished(() => languageStore.setState(languageStore.getInitialState()))
  // In German the service's English sentence gives way to the general one for chats; the table
  // above expects the same sentence quoted in English.
  languageStore.setState({ preview: 'de', catalogues: { en: {}, de: { 'errors.fallbackChat': 'Keine Antwort.' } } })
  const { cloud } = await fakeMeetingAi()
  cloud.answer(HISTORY, json({ session: { id: 'c1' }, messages: [] }))
  cloud.answer(ASK, eventStream(events({ type: 'error', error: 'The model failed' })))
  render(inReader(<ChatTab recording={inCloud()} />))
  await ask('When?')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Keine Antwort.')
})

test('a question that is asked before the earlier ones could be read does not begin a second chat', async () => {
  const { cloud } = await fakeMeetingAi()
  const failed = json({ error: 'Busy' }, 500)
  // The history fails at first and names c1 in the last reply, so the session becomes known only
  // when the question has it read again.
  cloud.answer(HISTORY, failed, failed, json({ session: { id: 'c1' }, messages: [] }))
  cloud.answer(ASK, eventStream(events(content('Half'))))
  render(inReader(<ChatTab recording={inCloud()} />))
  await expect.element(page.getByText('could not be loaded')).toBeVisible()
  await ask('When?')
  // A single request whose address contains c1 shows that no session was created on the way, since
  // that would be a POST to the same path beginning.
  await expect
    .poll(() => cloud.requestsOf('POST /ai-chat').map(({ url }) => url))
    .toEqual([expect.stringMatching(/c1/)])
})

test('a question that is asked before the models are known waits for the one that the person has chosen', async () => {
  const ai = await fakeMeetingAi()
  ai.modelAnswers('On Friday.')
  const models = deferred()
  const { listStates } = offlineModels
  // The list of models stays unanswered until the test resolves it, which holds the chat in the
  // state where nobody knows yet who can answer.
  fakeDesktop.handle(listStates, () => models.promise.then(() => [{ model_id: LLM.small, state: 'ready' } as never]))
  render(inReader(<ChatTab recording={openRecording()} />))
  await ask('When?')
  await expect.element(chat).toHaveTextContent('Thinking')
  // A stopped wait must not leave anything behind: asking again has to wait for the models anew
  // and then get its answer.
  await page.getByRole('button', { name: 'Stop answering' }).click()
  await page.getByRole('button', { name: 'Ask again' }).click()
  await expect.element(chat).toHaveTextContent('Thinking')
  models.resolve()
  await expect.element(chat).toHaveTextContent(/When\?On Friday/)
  // Not knowing the models yet is no reason to turn to the cloud.
  expect(ai.cloud.requestsOf()).toEqual([])
})

test('a recording that is made private while its chat is open is not asked about in the cloud any more', async () => {
  const { cloud } = await fakeMeetingAi()
  cloud.answer(HISTORY, json({ session: { id: 'c1' }, messages: [] }))
  // The desktop already names t1 as private while the open recording still says everything, as
  // when the change is made elsewhere.
  fakeDesktop.handle(cache.namesPrivateRecording, (ids) => ids.includes('t1'))
  const { rerender } = render(inReader(<ChatTab recording={inCloud()} />))
  // Picks a cloud way of answering outright, so the refusal below can't come from a choice of the
  // local model.
  await page.getByRole('radio', { name: 'Fast' }).click()
  await ask('What of the diary?')
  await expect.element(page.getByRole('alert')).toHaveTextContent('private now')
  // The check comes before both the session and the question, so neither may have been posted.
  expect(cloud.requestsOf('POST /ai-chat')).toEqual([])

  // Once the page gets the recording with its new scope, the tab shows the hint in place of the
  // cloud choice.
  rerender(inReader(<ChatTab recording={openRecording({ id: 't1', mediaId: 'm1', syncScope: 'private' })} />))
  await expect.element(page.getByTestId('transcript-chat-source-hint')).toBeVisible()
})

test('a question from the live meeting whose answer comes after its end is answered here', async () => {
  const { meetingSessionId, say } = await fakeMeetingAi({ modelId: LOCAL_AI_MODEL_AUTO })
  say('A', 'We ship on Friday.')
  let answer = (_reply: LocalLlmRunResult) => {}
  // Hands its resolve function to the variable above, so the test decides when the model replies.
  fakeDesktop.handle(offlineTranscribe.llmRun, () => new Promise<LocalLlmRunResult>((resolve) => (answer = resolve)))
  void conversationOf(meetingSessionId).ask({ text: 'When?' })
  // The model has to be at work before the meeting ends, or there would be no late answer to hand
  // over.
  await expect.poll(() => fakeDesktop.callsOf(offlineTranscribe.llmRun)).toHaveLength(1)
  // The conversation is passed to the recording before the meeting's state is cleared; the order
  // matters, as the question is still open at this point.
  continueInRecording('local:a')
  useMeetingStore.getState().reset()

  render(inReader(<ChatTab recording={openRecording()} />))
  await expect.element(chat).toHaveTextContent(/When\?Thinking/)
  answer({ ok: true, text: 'On Friday.', elapsedMs: 1 })
  await expect.element(chat).toHaveTextContent(/When\?On Friday/)
  // Both are stored once and in order, although the question was asked in the meeting and the
  // answer came here.
  expect(kept.map(({ content }) => content)).toEqual(['When?', 'On Friday.'])
})

test('what was written of a stopped answer stays', async () => {
  const { cloud } = await fakeMeetingAi()
  cloud.answer(HISTORY, json({ session: { id: 'c1' }, messages: [] }))
  // The stream stays open after its first piece, so only the stop button can end the answer.
  cloud.answer(ASK, eventStream(events(content('Half [0:05]')), 'hang'))
  render(inReader(<ChatTab recording={inCloud()} />))
  await ask('When?')
  await expect.element(page.getByTestId('chat-streaming-reply')).toHaveTextContent('Half [0:05]')
  await page.getByRole('button', { name: 'Stop answering' }).click()
  // While it is written, [0:05] stands as plain text; after the stop it has become a button that
  // plays the moment.
  await expect.element(page.getByRole('button', { name: 'Play 0:05', exact: true })).toBeVisible()
})

test('beside a recording that needs the graphics card, an answer is said to take longer', async () => {
  await fakeMeetingAi()
  fakeDesktop.handle(offlineTranscribe.llmQueuePaused, () => ({ paused: false, reason: null, cpuRouted: true }))
  // Never resolves, which keeps the note about the running work on the page.
  fakeDesktop.handle(offlineTranscribe.llmRun, () => new Promise(() => {}))
  render(inReader(<ChatTab recording={openRecording()} />))
  await ask('When?')
  await expect.element(page.getByTestId('chat-local-working')).toHaveTextContent('CPU')
})

test('a question that waits says what for, until the model works on it', async () => {
  await fakeMeetingAi()
  const job = { recordingId: null, startedAt: null, estimateMs: null, percent: null, cancellable: true } as const
  const summary = { ...job, id: 's', kind: 'ai', task: 'summary', subject: 'Weekly sync', state: 'running' } as const
  const question = { ...job, id: 'q', kind: 'ai', task: 'question', subject: null, state: 'waiting' } as const
  // The question waits behind a running summary, and the note is expected to name that summary by
  // its kind and subject.
  let work: LocalWorkSnapshot = { jobs: [summary, question], waitingForMeeting: false }
  fakeDesktop.handle(offlineLocalWork.snapshot, () => work)
  fakeDesktop.handle(offlineTranscribe.llmRun, () => new Promise(() => {}))
  render(inReader(<ChatTab recording={openRecording()} />))
  await ask('When?')
  const note = page.getByTestId('chat-local-working')
  await expect.element(note).toHaveTextContent('has finished “Summary: Weekly sync”')

  work = { jobs: [{ ...question, state: 'running' }], waitingForMeeting: false }
  // The push only says that something changed; the page then reads the snapshot again, so the new
  // work has to be assigned first.
  fakeDesktop.push(offlineLocalWork.onChanged)
  await expect.element(note).toHaveTextContent('being worked out')
})

test('a question without a letter is not asked, and without anybody to answer the way to a model is shown', async () => {
  const toasts = watchToasts()
  const ai = await fakeMeetingAi()
  const { unmount } = render(inReader(<ChatTab recording={openRecording()} />))
  // Punctuation alone gives a hint in a toast, and the model gets no job.
  await ask('?!')
  await expect.poll(toasts).toContainEqual(expect.stringContaining('Write a question'))
  expect(ai.jobs()).toEqual([])
  // The first tab has to go before the second is rendered, or the queries below could find its
  // field.
  unmount()

  // With no model ready and a recording that the cloud doesn't hold, nobody can answer, so the
  // field gives way to a link to the settings.
  fakeLocalMode({ ready: [] })
  render(<WithQuestion question="When?" recording={openRecording()} />)
  await expect.element(page.getByRole('link', { name: 'Open Local Mode settings' })).toBeVisible()
  await expect.element(field).not.toBeInTheDocument()
})

// A stored profile wins over thorough, and a chosen computer wins over the stored profile, but
// only if its model is ready. Without the cloud the local model answers even when nobody chose it.
test.each([
  [{ localReady: true, cloudAvailable: true, localChosen: false, storedProfile: null }, 'thorough'],
  [{ localReady: true, cloudAvailable: true, localChosen: false, storedProfile: 'fast' }, 'fast'],
  [{ localReady: true, cloudAvailable: true, localChosen: true, storedProfile: 'fast' }, 'local'],
  [{ localReady: false, cloudAvailable: true, localChosen: true, storedProfile: null }, 'thorough'],
  [{ localReady: true, cloudAvailable: false, localChosen: false, storedProfile: null }, 'local'],
] as const)('with %j the chat begins with %s', (inputs, expected) => {
  expect(defaultRecordingChatChoice(inputs)).toBe(expected)
})
