import { localChat } from '@bridge/namespaces/local-chat'
import { meeting } from '@bridge/namespaces/meeting'
import { meetingChat } from '@bridge/namespaces/meeting-chat'
import { offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { offlineModels } from '@bridge/namespaces/offline/models'
import { llmRuntime, offlineTranscribe } from '@bridge/namespaces/offline/transcribe'
import { LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { LlmJobUpdateEvent } from '@shared/models/language-model'
import { localChatIdOfMeeting } from '@shared/recordings/meeting-chat-id'
import { MINUTE } from '@shared/time/durations'
import { chunk, DONE, eventStream } from '@test/pages/event-streams'
import { json, unreachable } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode, LLM } from '@test/pages/fake-local-mode'
import { fakeMeetingAi } from '@test/pages/fake-meeting-ai'
import { expect, onTestFinished, test, vi } from 'vitest'
import { askAboutMeeting } from './ask-meeting'
import { Conversation } from './conversation'

const ASK = 'POST /meetings/ask-stream'
const SAVE = 'POST /meetings/ss-1/chat'

async function setUp(options?: Parameters<typeof fakeMeetingAi>[0]) {
  const ai = await fakeMeetingAi(options)
  const turn = (minute: number, text: string) => {
    const time = minute * MINUTE
    return { text, speaker: 'A', startMs: time, endMs: time, isFinal: true }
  }
  const transcriptTurns = [turn(1, 'Hello.'), turn(12, 'We ship on Friday.')]
  useMeetingStore.setState({ streamingSessionId: 'ss-1', transcriptTurns, speakerNames: { A: 'Ana' } })
  ai.cloud.answer(ASK, eventStream(chunk('On ') + chunk('Friday.') + DONE))
  ai.cloud.answer(SAVE, json({ id: 'm' }))
  const bodies = (route: string) => Promise.all(ai.cloud.requestsOf(route).map((request) => request.clone().json()))
  return { ...ai, bodies }
}

test('a catch-up sends the last minutes and the open turn, and streams its answer', async () => {
  const { bodies } = await setUp()
  useMeetingStore.setState({ partialTranscript: 'unless it', partialStartMs: 13 * MINUTE })
  const shown: string[] = []
  const answer = await askAboutMeeting('What did I miss?', [], { catchUp: true, onChunk: (text) => shown.push(text) })
  expect(answer).toMatchObject({ outcome: 'answered', text: 'On Friday.', source: 'cloud' })
  expect(shown).toEqual(['On ', 'On Friday.'])
  expect(await bodies(ASK)).toEqual([
    {
      question: 'What did I miss?',
      transcriptText: '[12:00] Ana: We ship on Friday.\n[13:00] unless it',
      modelProfile: 'fast',
      language: 'en',
      purpose: 'captions_catch_up',
    },
  ])
})

test('what is asked in a live cloud meeting is saved with it, and deleted there only once it has arrived', async () => {
  const { cloud, bodies, meetingSessionId } = await setUp()
  let arrive = () => {}
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve
  })
  cloud.answer(SAVE, json({ id: 'q' }), () => arrival.then(() => Response.json({ id: 'a' })))
  fakeDesktop.handle(meetingChat.saveMessage, () => ({ saved: true as const }))
  fakeDesktop.handle(meetingChat.deleteMessage, () => {})
  const conversation = new Conversation(meetingSessionId)
  await conversation.ask({ text: 'When?', prompt: 'A prompt' })
  const [asked, answer] = conversation.store.getState().messages.map(({ id }) => id)
  await expect
    .poll(() => bodies(SAVE))
    .toMatchObject([
      { id: asked, role: 'user', content: 'When?' },
      { id: answer, role: 'assistant', content: 'On Friday.', model: 'small', outputChars: 10 },
    ])

  const removing = conversation.remove(answer ?? '')
  fakeDesktop.handle(meetingChat.loadMessages, () => [
    { id: answer ?? '', role: 'assistant', content: 'On Friday.', created_at: 1 },
  ])
  await conversation.load()
  expect(conversation.store.getState().messages).toHaveLength(1)
  expect(fakeDesktop.callsOf(meetingChat.deleteMessage)).toEqual([])
  arrive()
  await removing
  expect(fakeDesktop.callsOf(meetingChat.deleteMessage)).toEqual([[meetingSessionId, answer]])
})

test.each([
  {
    answer: () => Response.json({ retryAfter: 30 }, { status: 429, headers: { 'Retry-After': '12' } }),
    failure: { error: 'Too many questions at once. Ask again in 12 seconds.' },
  },
  { answer: json({}, 429), failure: { error: expect.stringContaining('60 seconds') } },
  {
    answer: json({ error: 'No model.', code: 'AI_UNAVAILABLE' }, 409),
    failure: { error: 'No model.', needsModel: true },
  },
  { answer: unreachable, failure: { error: 'The service cannot be reached. You may be offline.' } },
  { answer: eventStream(chunk('On '), 'break'), failure: { text: 'On ', error: expect.stringContaining('broke') } },
  { answer: eventStream(chunk(' \n') + DONE), failure: { error: 'The language model gave no answer.' } },
])('fails with $failure.error', async ({ answer, failure }) => {
  const { cloud } = await setUp()
  cloud.answer(ASK, answer)
  expect(await askAboutMeeting('When?', [], {})).toMatchObject({ outcome: 'failed', ...failure })
})

test('without consent nothing is sent, and the model here answers without a question about it', async () => {
  const { cloud, modelAnswers } = await setUp({ hasConsent: false })
  const refuse = vi.fn(() => window.dispatchEvent(new CustomEvent('ai-consent-result', { detail: { granted: false } })))
  window.addEventListener('ai-consent-open', refuse)
  onTestFinished(() => window.removeEventListener('ai-consent-open', refuse))
  modelAnswers('Friday.')
  expect(await askAboutMeeting('When?', [], {})).toMatchObject({ outcome: 'answered', source: 'device' })
  expect(refuse).not.toHaveBeenCalled()

  fakeDesktop.handle(offlineModels.listStates, () => [])
  expect(await askAboutMeeting('When?', [], {})).toMatchObject({ outcome: 'notice' })
  expect([refuse.mock.calls.length, cloud.requestsOf('POST /meetings')]).toEqual([1, []])
})

test('a meeting kept here waits for its end, is then answered here, and never reaches the service', async () => {
  const { cloud, jobs } = await setUp({ isKeptHere: true })
  fakeDesktop.handle(offlineTranscribe.llmRun, ({ jobId = '' }) => {
    fakeDesktop.push(offlineTranscribe.onLlmChunk, { jobId: 'a summary', chunk: 'Other' })
    fakeDesktop.push(offlineTranscribe.onLlmChunk, { jobId, chunk: 'Fri' })
    // A file that is transcribed takes the model away. The answer is then written anew.
    fakeDesktop.push(offlineTranscribe.onLlmQueueEvent, { jobId, userId: 'u', type: 'requeued' } as LlmJobUpdateEvent)
    fakeDesktop.push(offlineTranscribe.onLlmChunk, { jobId, chunk: 'On Fri' })
    return { ok: true as const, text: 'Friday.', elapsedMs: 1 }
  })
  const shown: string[] = []
  const ask = () => askAboutMeeting('When?', [{ role: 'user', text: 'Who?' }], { onChunk: (text) => shown.push(text) })
  expect(await ask()).toMatchObject({ outcome: 'notice', text: expect.stringContaining('when the recording ends') })
  expect(jobs()).toEqual([])

  useMeetingStore.setState({ status: 'completed', transcriptId: 'local-staging:s' })
  expect(await ask()).toMatchObject({ outcome: 'answered', text: 'Friday.', source: 'device' })
  expect(shown).toEqual(['Fri', '', 'On Fri'])
  expect(jobs()).toMatchObject([
    { llmModelId: LLM.large, clientStagingId: 's', question: expect.stringMatching(/Who\?.*When\?$/s) },
  ])

  fakeLocalMode({ ready: [] })
  expect(await ask()).toMatchObject({ outcome: 'notice', needsModel: true })
  expect(cloud.requestsOf('POST /meetings')).toEqual([])
})

test('a question waits for a file that this computer transcribes, but not for the end of a meeting', async () => {
  const { jobs, modelAnswers } = await setUp({ modelId: LOCAL_AI_MODEL_AUTO })
  modelAnswers('Friday.')
  let waitingForMeeting = true
  fakeDesktop.handle(offlineTranscribe.llmQueuePaused, () => ({ paused: true, reason: null, cpuRouted: false }))
  fakeDesktop.handle(offlineLocalWork.snapshot, () => ({ jobs: [], waitingForMeeting }))
  expect(await askAboutMeeting('When?', [], {})).toMatchObject({ outcome: 'notice' })
  expect(jobs()).toEqual([])
  waitingForMeeting = false
  expect(await askAboutMeeting('When?', [], {})).toMatchObject({ outcome: 'answered', text: 'Friday.' })
})

test('an answer says when the beginning of a long meeting did not fit into the model', async () => {
  await setUp({ modelId: LOCAL_AI_MODEL_AUTO })
  const figures = { promptTokens: 40_000, contextSize: 32_768, droppedTokens: 7744 }
  let isTooLong = true
  fakeDesktop.handle(offlineTranscribe.llmRun, ({ jobId = '' }) => {
    const tooLong = isTooLong ? jobId : 'a job of another window'
    fakeDesktop.push(offlineTranscribe.onLlmContextTruncation, { jobId: tooLong, ...figures })
    return { ok: true as const, text: 'Friday.', elapsedMs: 1 }
  })
  expect((await askAboutMeeting('When?', [], {})).text).toMatch(/^Friday\.\n\n\*There was more text .*\*$/)
  isTooLong = false
  expect((await askAboutMeeting('When?', [], {})).text).toBe('Friday.')
})

test('with cloud AI allowed, a live meeting kept here is answered there, and its chat stays here', async () => {
  const { cloud, jobs, meetingSessionId } = await setUp({ isKeptHere: true, modelId: LOCAL_AI_MODEL_AUTO })
  const decision = { allowed: true, scope: 'kept-on-this-computer', keptOnThisComputer: true, settingOn: true } as const
  fakeDesktop.handle(meeting.cloudAiDecision, () => decision)
  fakeDesktop.handle(localChat.appendMessage, () => ({ messageId: 'm' }))
  const conversation = new Conversation(meetingSessionId)
  await conversation.ask({ text: 'When?', prompt: 'A prompt' })
  const sessionId = localChatIdOfMeeting(meetingSessionId)
  await expect
    .poll(() => fakeDesktop.callsOf(localChat.appendMessage).map(([message]) => message))
    .toMatchObject(conversation.store.getState().messages.map(({ id, text }) => ({ id, sessionId, content: text })))
  expect([cloud.requestsOf('POST /meetings').length, jobs().length]).toEqual([1, 0])
})

test('a failure of the on-device model is told, and the cloud is not asked in its place', async () => {
  const { cloud, modelFails } = await setUp({ modelId: LOCAL_AI_MODEL_AUTO })
  modelFails('The local AI took too long to answer.', true)
  expect(await askAboutMeeting('When?', [], {})).toMatchObject({ error: 'No answer came: on-device AI timed out.' })
  expect(cloud.requestsOf('POST /meetings')).toEqual([])
})

test('a model that runs on the processor gets more time for a long meeting', async () => {
  const { jobs, say, modelAnswers } = await setUp({ modelId: LOCAL_AI_MODEL_AUTO })
  modelAnswers('Friday.')
  say('A', 'word '.repeat(10_000))
  const lastLoad = { settingBackend: 'auto', effectiveBackend: 'metal', vramSource: '', capturedAt: 0 } as const
  for (const [qwen3_backend_picked, gpuLayers] of [
    ['cuda', 28],
    ['cpu', 0],
    ['metal', 0],
  ] as const) {
    useDesktopSettingsStore.setState({ values: { qwen3_backend_picked } })
    fakeDesktop.handle(llmRuntime.llmEffectiveBackend, () => ({
      ok: true as const,
      snapshot: { ...lastLoad, deviceNames: [], gpuLayers },
    }))
    await askAboutMeeting('When?', [], {})
  }
  expect(jobs().map(({ runBudgetMs }) => runBudgetMs)).toEqual([1.5 * MINUTE, 5 * MINUTE, 5 * MINUTE])
})
