import { join } from 'node:path'
import type {
  ChatSessionDetail,
  ChatSessionsPage,
  ChatStreamEvent,
  CreatedChatSession,
  RecordingChat,
} from '@shared/cloud/ai-chat'
import { parseSseBlocks } from '@shared/cloud/event-stream'
import type { PullReply } from '@shared/cloud/synced-changes'
import { citeMoments } from '@shared/live-ai/cited-moments'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { MODEL_ANSWER, testModels, writeLanguageModel } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { findChatSession, insertChatSession } from './chat-sessions'
import { findPassages } from './passages'

test('a question about a recording is answered, kept with its cited moments, and goes with the recording', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [recording] = seedTranscripts(cloud, mara, [{}])
  const [transcriptIds, history] = [[recording?.id], `/transcribe/${recording?.mediaId}/chat`]
  expect((await cloud.call(mara, 'GET', history)).body).toEqual({ session: null, messages: [] })
  // The same recording is asked for by both accounts. It is Mara's, so Jonas gets a 404 and not a
  // hint that it exists.
  const create = (who = mara) =>
    cloud.call<CreatedChatSession>(who, 'POST', '/ai-chat/sessions', { transcriptIds, modelProfile: 'fast' })
  expect((await create(jonas)).status).toBe(404)
  const { chatSessionId } = (await create()).body

  const path = `/ai-chat/sessions/${chatSessionId}`
  // Uses fetch itself, because a successful reply is an event stream and not JSON.
  const ask = () =>
    fetch(`${cloud.url}/api/v1/protected${path}/messages/stream`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${cloud.signIn(mara).access_token}` },
      body: JSON.stringify({ content: 'When?' }),
    })
  // No model is set up yet, so the refusal comes as plain JSON before any stream opens.
  expect(await (await ask()).json()).toMatchObject({ code: 'AI_UNAVAILABLE' })

  writeModelsSource(cloud.modelsSource)
  const events = parseSseBlocks(await (await ask()).text()).events.map(
    ({ data }) => JSON.parse(data) as ChatStreamEvent,
  )
  // Taking off the last event leaves only the pieces of the answer. If another kind were among
  // them, it would join in as the word false and break the comparison.
  const done = events.pop()
  expect(events.map((event) => event.type === 'content' && event.content).join('')).toBe(MODEL_ANSWER)
  expect(done).toMatchObject({ type: 'done', assistantMessage: { role: 'assistant' } })
  // Matching a list also checks its length. The question was sent twice but is here once, so the
  // refused attempt stored nothing.
  expect((await cloud.call<RecordingChat>(mara, 'GET', history)).body).toMatchObject({
    session: { id: chatSessionId, modelProfile: 'fast' },
    messages: [{ role: 'user', content: 'When?' }, { role: 'assistant' }],
  })

  expect((await cloud.call(jonas, 'GET', path)).status).toBe(404)
  // The chat had this one recording as its source, so it disappears from the list together with
  // it.
  await cloud.call(mara, 'DELETE', `/transcripts/${recording?.id}`)
  expect((await cloud.call<ChatSessionsPage>(mara, 'GET', '/ai-chat/sessions')).body.sessions).toEqual([])
})

test('a question that got no answer stays in its chat', async () => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const transcriptIds = seedTranscripts(cloud, mara, 1).map(({ id }) => id)
  // Put straight into the store without a title. The chat is expected to take its first question,
  // 'When?', as its title, even though the answer fails.
  const id = insertChatSession(cloud.service.store, mara.id, { transcriptIds, modelProfile: 'fast' })
  writeModelsSource(cloud.modelsSource, { llm: testModels.crashes })
  const reply = await fetch(`${cloud.url}/api/v1/protected/ai-chat/sessions/${id}/messages/stream`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${cloud.signIn(mara).access_token}` },
    body: JSON.stringify({ content: 'When?' }),
  })
  // The model fails after the stream has begun, so the error arrives as an event in the text.
  expect(await reply.text()).toContain('"type":"error"')
  expect((await cloud.call(mara, 'GET', `/ai-chat/sessions/${id}`)).body).toMatchObject({
    title: 'When?',
    messages: [{ role: 'user', content: 'When?' }],
  })
})

test('the times that an answer names become numbered citations', () => {
  // A time named twice keeps one number, so both [0:12] become [1]. A leading ~ is accepted, and
  // 1:02:03 is 3,723 seconds, or 3,723,000 ms. [12] has no colon, so it is not a time and stays as
  // written.
  const answer = citeMoments('Larch [0:12], again at [~1:02:03] and [0:12]. Not [12].', { id: 't1', title: 'Bridge' })
  expect(answer.content).toBe('Larch [1], again at [2] and [1]. Not [12].')
  expect(answer.citations).toMatchObject([
    { refNumber: 1, startMs: 12_000, transcriptId: 't1' },
    { refNumber: 2, startMs: 3_723_000, transcriptTitle: 'Bridge' },
  ])
})

test('a question about a collection or about everything is answered from the passages that hold it, with their moments', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  // Times are in milliseconds, and each segment lasts one second.
  const say = (text: string, start = 0) => ({ text, start, end: start + 1000, speaker: 'A' })
  // Filler for a long meeting: 300 segments, 20 seconds apart, the last at 5,980,000 ms. None of
  // them mentions the railing, which comes up only after them, at 6,100,000 ms.
  const hours = Array.from({ length: 300 }, (_, at) => say(`Now to point ${at} of the budget, as agreed.`, at * 20_000))
  // Three of the four are named for later. The fourth is private, and its title and words fit the
  // railing question closely, so it would show up if private recordings were searched.
  const [railing, lunch, workshop] = seedTranscripts(cloud, mara, [
    { name: 'Railing', segments: [say('Hello.'), say('We promised the railing by May.', 95_000)] },
    { name: 'Lunch', segments: [say('Soup again.')], summaryMarkdown: 'The canteen gets an espresso machine.' },
    { name: 'Workshop', segments: [...hours, say('The railing was promised for June.', 6_100_000)] },
    {
      name: 'Promise about the railing',
      syncScope: 'private',
      segments: [say('We promised about the railing, by my will.')],
    },
  ])
  const projectId = seedCollection(cloud, mara, 'Bridge')
  // The model gives this answer to whatever it is asked. [1] has a passage behind it in the chats
  // below, while [7] is there to see what happens to a number without one.
  const llm = writeLanguageModel('By May [1]. And [7].', join(temporaryFolder(), 'answer.gguf'))
  writeModelsSource(cloud.modelsSource, { llm })

  const create = (body: object, who = mara) => cloud.call<CreatedChatSession>(who, 'POST', '/ai-chat/sessions', body)
  expect((await create({ transcriptIds: [], modelProfile: 'fast' })).status).toBe(400)
  // The collection is Mara's, so Jonas can't open a chat on it.
  expect((await create({ projectId, modelProfile: 'fast' }, jonas)).status).toBe(404)
  const { chatSessionId } = (await create({ scopeType: 'cross_meeting', modelProfile: 'thorough' })).body
  const path = `/ai-chat/sessions/${chatSessionId}`
  const ask = async (path: string, content = 'What did we promise about the railing?') => {
    const reply = await fetch(`${cloud.url}/api/v1/protected${path}/messages/stream`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${cloud.signIn(mara).access_token}` },
      body: JSON.stringify({ content }),
    })
    // The last event is the finished answer, or the error if there was one.
    return parseSseBlocks(await reply.text()).events.at(-1)
  }
  const done = await ask(path)
  expect(done?.data).not.toContain('my will')
  // [7] matches no passage, so it is dropped along with the space before it, while [1] stays and
  // quotes the recording named Railing.
  expect(JSON.parse(done?.data ?? '')).toMatchObject({
    type: 'done',
    assistantMessage: {
      content: 'By May [1]. And.',
      usage: {
        citations: [{ refNumber: 1, transcriptId: railing?.id, quoteSnippet: expect.stringContaining('by May') }],
      },
    },
  })
  // Read again from the store, to show that the citations were kept and not just streamed.
  expect((await cloud.call(mara, 'GET', path)).body).toMatchObject({
    messages: [{}, { usage: { citations: [{ quoteSnippet: expect.stringContaining('by May') }] } }],
  })
  await cloud.call(mara, 'PUT', `${path}/notes`, { contentMarkdown: 'By May.' })
  expect((await cloud.call(mara, 'GET', `${path}/notes`)).body).toEqual({ notes: { contentMarkdown: 'By May.' } })
  // A chat across all meetings lists no sources of its own, hence the count of 0.
  expect((await cloud.call<ChatSessionsPage>(mara, 'GET', '/ai-chat/sessions')).body.sessions).toMatchObject([
    { title: 'What did we promise about the railing?', scopeType: 'cross_meeting', sourceCount: 0, hasNotes: true },
  ])

  // A summary has no moment: its place is kept with the answer.
  const espresso = JSON.parse((await ask(path, 'Who gets an espresso machine?'))?.data ?? '')
  const source = { refNumber: 1, transcriptId: lunch?.id, tab: 'summary' }
  expect(espresso.assistantMessage.usage.citations).toMatchObject([source])
  const reread = (await cloud.call<ChatSessionDetail>(mara, 'GET', path)).body.messages.at(-1)
  expect(reread?.usage?.citations).toMatchObject([source])

  // From start to end it would take minutes, and its moments would be cited by their times.
  const long = await create({ transcriptIds: [workshop?.id], modelProfile: 'fast' })
  const fast = JSON.parse((await ask(`/ai-chat/sessions/${long.body.chatSessionId}`))?.data ?? '')
  // The filler after this bound starts at 5,520,000 ms. A passage that begins there was picked for
  // the railing near the end, not read from the start.
  expect(fast.assistantMessage.usage.citations[0]?.startMs).toBeGreaterThan(5_500_000)
  // This question asks for no particular place, so the whole transcript is read even with 'fast'.
  // Only times are cited there, so [1] and [7] both stay in the text as they are.
  const whole = await ask(`/ai-chat/sessions/${long.body.chatSessionId}`, 'Summarise the workshop on the budget')
  expect(JSON.parse(whole?.data ?? '').assistantMessage.content).toBe('By May [1]. And [7].')

  // So many can't all be read.
  const others = seedTranscripts(cloud, mara, 60).map(({ id }) => id)
  // One unknown id among 61 is enough to refuse the chat.
  expect((await create({ transcriptIds: [...others, 'nobody'], modelProfile: 'thorough' })).status).toBe(404)
  const many = await create({ transcriptIds: [...others, railing?.id], modelProfile: 'thorough' })
  // 60 others and the railing make 61 sources, and with more than one recording there is no name
  // to borrow for the title.
  expect(many.body).toMatchObject({ title: null, sources: { length: 61 } })
  // The right recording was named last of the 61 and still comes out as the first citation.
  // 'thorough' doesn't mean reading everything once there are several sources.
  const oneOfMany = JSON.parse((await ask(`/ai-chat/sessions/${many.body.chatSessionId}`))?.data ?? '')
  expect(oneOfMany.assistantMessage.usage.citations).toMatchObject([{ refNumber: 1, transcriptId: railing?.id }])

  const picked = await create({ transcriptIds: [railing?.id, lunch?.id], modelProfile: 'fast' })
  // Deleted after the chat was made from both, so the next answer has to come from the recording
  // that is left.
  await cloud.call(mara, 'DELETE', `/sessions/${railing?.sessionId}`)
  const answer = JSON.parse((await ask(`/ai-chat/sessions/${picked.body.chatSessionId}`))?.data ?? '')
  expect(answer.assistantMessage.usage.citations).toMatchObject([{ refNumber: 1, transcriptId: lunch?.id }])

  // An answer that quotes a recording is deleted with it, and computers hear of that.
  await cloud.call(mara, 'DELETE', `/transcripts/${lunch?.id}`)
  const { messages } = (await cloud.call<ChatSessionDetail>(mara, 'GET', path)).body
  // Back in the first chat, only the answer about the espresso machine is gone; its question
  // remains as the last entry. The railing answer is still there, although that recording's
  // session was deleted above.
  expect(messages.map(({ role, usage }) => usage?.citations[0]?.transcriptId ?? role)).toEqual([
    'user',
    railing?.id,
    'user',
  ])
  // Pulled from 0, so the reply covers all changes. A deleted message is reported by its id and a
  // mark, which lets a computer remove its own copy.
  const changes = (await cloud.call<PullReply>(mara, 'GET', '/sync/ai-chat/since/0')).body
  expect(changes.messages).toContainEqual({ id: espresso.assistantMessage.id, deleted: true })
})

test('what was recorded at the time of the question is read first, and of a saved prompt only the typed words count', async () => {
  const cloud = await startTestCloud()
  const [mara] = await cloud.createTwoAccounts()
  const { store } = cloud.service
  // Steps back by calendar days and not by 24 hours, so the time of day holds when the clocks
  // change in between.
  const daysAgo = (days: number) => {
    const date = new Date(store.now())
    date.setDate(date.getDate() - days)
    return date.toISOString()
  }
  // Unlike the helper of the same name above, this returns a whole list with one segment.
  const say = (text: string) => [{ text, start: 0, end: 1000, speaker: 'A' }]
  // Today's weekday, so the recordings made 7 days ago fall on it whenever the test runs.
  const weekday = new Date(store.now()).toLocaleDateString('en', { weekday: 'long' })
  // 13,200 characters without a word about the question. Two recordings of one day get this text,
  // so that long ones could crowd each other out.
  const hour = say('The weather was fine. '.repeat(600))
  // Plan was made 10 days ago, on another weekday, and only speaks of the day in question. It can
  // be found by its words, while the two from a week ago can be found by their date alone.
  seedTranscripts(cloud, mara, [
    { name: 'Today', createdAt: daysAgo(0), segments: say('Hello.') },
    { name: 'Yesterday', createdAt: daysAgo(1), segments: say('Larch it is.'), summaryMarkdown: 'Posts of larch.' },
    { name: 'A week ago', createdAt: daysAgo(7), segments: hour },
    { name: 'Later that day', createdAt: daysAgo(7), segments: hour },
    { name: 'Earlier', createdAt: daysAgo(9), segments: say('We decide on steel.') },
    {
      name: 'Plan',
      createdAt: daysAgo(10),
      segments: say(`The okapi moves on ${weekday}. ${'It is big. '.repeat(90)}`),
    },
  ])
  // Without named recordings the search isn't bound to any of them.
  const chatId = insertChatSession(store, mara.id, { transcriptIds: [], modelProfile: 'thorough' })
  // Goes past HTTP and the model to show just which passages are chosen, and in what order.
  const find = (question: string) => {
    const chat = findChatSession(store, mara.id, chatId)
    if (!chat) throw new Error('The chat is gone')
    return findPassages(store, mara.id, chat, { question }).passages.map(({ title, kind }) => `${title}: ${kind}`)
  }
  // Neither of yesterday's passages contains the word decide; they lead because of their date.
  // Earlier follows because it says 'We decide on steel.'
  expect(find('What did we decide yesterday?')).toEqual([
    'Yesterday: summary',
    'Yesterday: transcript',
    'Earlier: transcript',
  ])
  // Without that word in the question, Earlier has nothing in common with it and drops out.
  expect(find('What happened yesterday?')).toEqual(['Yesterday: summary', 'Yesterday: transcript'])
  // That day may be the last one, or one that people spoke of.
  expect(find(`What happens on ${weekday}?`)).toEqual(
    expect.arrayContaining(['A week ago: transcript', 'Later that day: transcript', 'Plan: transcript']),
  )
  // The Role part would lead to Today by 'hello' and to Yesterday by 'larch'. Only 'steel', under
  // Input, was typed, so Earlier is the single result.
  expect(find('## Role\nSay hello to larch.\n\n## Input\nsteel')).toEqual(['Earlier: transcript'])
})
