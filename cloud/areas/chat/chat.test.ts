import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { discardStreamingSession, insertStreamingSession } from '@cloud/areas/live/streaming-sessions'
import type { CreatedChatSession } from '@shared/cloud/ai-chat'
import { parseSseBlocks } from '@shared/cloud/event-stream'
import { INSTALLED_MODELS_FILE } from '@shared/cloud/local-service'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { MODEL_ANSWER, testModels } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, test } from 'vitest'

const QUESTION = { question: 'What did I miss?', transcriptText: '[0:01] We ship on Friday.' }

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const token = cloud.signIn(mara).access_token

  async function ask(body: object) {
    const request = { method: 'POST', headers: { Authorization: `Bearer ${token}` }, body: JSON.stringify(body) }
    const reply = await fetch(`${cloud.url}/api/v1/protected/meetings/ask-stream`, request)
    expect(reply.headers.get('Content-Type')).toBe('text/event-stream')
    return parseSseBlocks(await reply.text()).events.map(({ event, data }) => ({ event, ...JSON.parse(data) }))
  }

  const startMeeting = () =>
    insertStreamingSession(cloud.service.store, mara.id, {
      authSessionId: cloud.service.tokens.readAccessToken(token)?.session_id ?? '',
      language: 'en',
      projectIds: [],
      calendarEventId: null,
      calendarSeriesId: null,
      translationTarget: 'en',
    }).id

  return { cloud, mara, jonas, ask, startMeeting }
}

test('streams only the answer, also when the transcript is read in parts', async () => {
  const { cloud, ask } = await setUp()
  writeModelsSource(cloud.modelsSource)
  const events = await ask({ ...QUESTION, transcriptText: `${QUESTION.transcriptText}\n`.repeat(700) })
  expect(events.pop()).toEqual({ event: 'done', model: expect.stringMatching(/qwen3/i) })
  expect(events.length).toBeGreaterThan(1)
  expect(events.map(({ text }) => text).join('')).toBe(MODEL_ANSWER)
})

test('a model that crashes ends the stream with an error, and without a model there is no stream', async () => {
  const { cloud, mara, ask } = await setUp()
  writeModelsSource(cloud.modelsSource, { llm: testModels.crashes })
  expect(await ask(QUESTION)).toMatchObject([
    { event: 'error', code: 'LANGUAGE_MODEL_FAILED', message: FAILURE_SENTENCES.cloudModelStopped },
  ])

  writeFileSync(join(cloud.dataDir, INSTALLED_MODELS_FILE), '{"languageModel":null}')
  expect(await cloud.call(mara, 'POST', '/meetings/ask-stream', QUESTION)).toMatchObject({
    status: 409,
    body: { error: expect.stringContaining('Local Mode') },
  })
})

test("a meeting's chat goes to its recording, is its owner's alone, and is deleted with it or by a discard", async () => {
  const { cloud, mara, jonas, startMeeting } = await setUp()
  const { store } = cloud.service
  const [kept, discarded] = [startMeeting(), startMeeting()]
  const save = (id: string, content: string, who = mara) =>
    cloud.call(who, 'POST', `/meetings/${id}/chat`, { role: 'user', content })
  await save(kept, 'First')
  await save(discarded, 'Other')
  await save(kept, 'Second')
  expect((await save(kept, 'His', jonas)).status).toBe(404)

  const [{ id = '', sessionId = '', mediaId = '' } = {}] = seedTranscripts(cloud, mara, [{ streamingSessionId: kept }])
  const path = `/transcribe/${mediaId}/chat`
  expect((await cloud.call(mara, 'GET', path)).body).toMatchObject({
    messages: [{ content: 'First' }, { content: 'Second' }],
  })
  expect((await cloud.call(jonas, 'GET', path)).status).toBe(404)

  await cloud.call(mara, 'POST', `/transcripts/${id}/sharing/invite`, { emails: [jonas.email] })
  const chat = { transcriptIds: [id], modelProfile: 'fast' }
  const { chatSessionId } = (await cloud.call<CreatedChatSession>(jonas, 'POST', '/ai-chat/sessions', chat)).body
  expect((await cloud.call(jonas, 'GET', path)).body).toMatchObject({ session: { id: chatSessionId }, messages: [] })

  discardStreamingSession(store, mara.id, discarded)
  store.run('DELETE FROM work_sessions WHERE id = ?', sessionId)
  expect(store.all('SELECT * FROM meeting_chat_messages')).toEqual([])
})
