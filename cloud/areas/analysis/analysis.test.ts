/*
 * Tests what is stored and asked when a recording is analysed: summaries, chapters, token counts
 * and action items. The first test lets an installed model write. The two about prompts replace
 * the model with a mock that refuses, and look only at the job it was given. Access is checked
 * with a second account that does not own the recording.
 */
import { LanguageModel, type UserLanguageModel } from '@cloud/areas/ai/language-model'
import { Refusal } from '@cloud/http/refusal'
import type { TranscriptDetail, TranscriptReply } from '@shared/cloud/transcripts'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, onTestFinished, test, vi } from 'vitest'

const ITEM = { key: 'k1', action: 'Order the signs', owner: 'A', due: null, done: false }

/**
 * The recording belongs to the first account. `read` fetches it through the API, so the tests see
 * what a client would see.
 */
async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [recording] = seedTranscripts(cloud, mara, [{ actionItems: [ITEM], durationSec: 5 }])
  const path = `/transcripts/${recording?.id}`
  const read = async (): Promise<TranscriptDetail> =>
    (await cloud.call<TranscriptReply>(mara, 'GET', path)).body.transcript
  return { cloud, mara, jonas, path, read }
}

test('a summary and chapters are written for real, or refused with the way to a model', async () => {
  const { cloud, mara, jonas, path, read } = await setUp()
  const regenerate = `${path}/regenerate-llm-analysis`
  // No model is installed yet. The refused attempt must leave the summary empty, too.
  expect(await cloud.call(mara, 'POST', regenerate)).toMatchObject({ status: 409, body: { code: 'AI_UNAVAILABLE' } })
  expect((await read()).summaryMarkdown).toBeNull()

  writeModelsSource(cloud.modelsSource)
  // To another account the recording does not exist: the reply is 404, even though a model is
  // there by now.
  expect(await cloud.call(jonas, 'POST', regenerate)).toMatchObject({ status: 404 })
  expect(await cloud.call(mara, 'POST', regenerate, { style: 'brief', detail: 'detailed' })).toMatchObject({
    status: 200,
    body: { summaryStyle: 'brief' },
  })
  expect(await read()).toMatchObject({
    summaryMarkdown: expect.stringContaining('Key Takeaways'),
    sentimentMarkdown: expect.stringContaining('Rating'),
  })

  // Kept for the comparison below, as the chapters add their tokens to the same counters.
  const { llmUsage: ofSummary } = await read()
  expect(ofSummary).toEqual({
    model: expect.any(String),
    inputTokens: expect.any(Number),
    outputTokens: expect.any(Number),
  })

  expect((await cloud.call(mara, 'POST', `${path}/generate-chapters`)).status).toBe(200)
  const { chaptersLlm, llmUsage: ofBoth } = await read()
  expect(chaptersLlm).toMatchObject([{ start: 0, headline: expect.any(String) }])
  // `Infinity` makes the check fail if the summary's usage is missing, where a fallback of 0 would
  // let it pass.
  expect(ofBoth?.inputTokens).toBeGreaterThan(ofSummary?.inputTokens ?? Infinity)
  expect(ofBoth?.outputTokens).toBeGreaterThan(ofSummary?.outputTokens ?? Infinity)
})

test('every summary is asked for as the account has chosen', async () => {
  const { cloud, mara, path } = await setUp()
  const write = refuseToWrite()
  // The mock rejects each job, so the outcome of the call is ignored and only the prompt of the
  // latest job is returned.
  const promptFor = async (route: string, body: object) => {
    // One of them answers with a stream.
    await cloud.call(mara, 'POST', route, body).catch(() => {})
    return write.mock.lastCall?.[0].prompt
  }
  const regenerate = `${path}/regenerate-llm-analysis`
  const heard = { title: 'Budget', notes: '', transcriptText: 'Anna: The budget.', blueprint: null }
  // Shows that the three marks are absent by default. Otherwise finding them later would prove
  // nothing about the choices.
  expect(await promptFor(regenerate, {})).not.toMatch(/interview|Be thorough|\*\*bold\*\*/i)
  const choices = { summary_style: 'interview', summary_detail: 'detailed', summary_bold_keywords: true }
  await cloud.call(mara, 'PUT', '/notifications/preferences', choices)
  const requests = {
    [regenerate]: {},
    '/meetings/enhance-stream': heard,
    '/meetings/enhance-inline': heard,
  }
  for (const [route, body] of Object.entries(requests)) {
    const prompt = await promptFor(route, body)
    for (const part of [/interview/i, 'Be thorough', '**bold**']) expect(prompt, route).toMatch(part)
  }
  // One call before the choices and one for each of the three routes. Were a route not to ask the
  // model, `lastCall` would still hold the prompt of the route before, and only this count would
  // tell.
  expect(write).toHaveBeenCalledTimes(4)
  // A wish in the request goes before the stored choice, which is still `detailed`.
  expect(await promptFor(regenerate, { detail: 'standard' })).not.toContain('Be thorough')
})

test('a summary and chapters are written of the speakers as the reader shows them', async () => {
  const { cloud, mara } = await setUp()
  const line = { start: 0, end: 900, speaker: '0:B' }
  // The three lines have the same speaker but get their names in three ways: from the bare label,
  // which has no entry in `speakers`, from the display name of the label that overrides it, and
  // from a name typed for that line alone.
  const [{ id } = { id: '' }] = seedTranscripts(cloud, mara, [
    {
      speakers: [{ id: 'a', label: '0:A', displayName: 'Priya Nair' }],
      segments: [
        { ...line, text: 'Who comes?' },
        { ...line, start: 1000, end: 1900, text: 'I do.', speakerOverrideLabel: '0:A' },
        { ...line, start: 2000, end: 2900, text: 'I, too.', speakerOverride: 'Kim Lee' },
      ],
    },
  ])
  const write = refuseToWrite()
  for (const route of ['regenerate-llm-analysis', 'generate-chapters']) {
    await cloud.call(mara, 'POST', `/transcripts/${id}/${route}`)
    const read = write.mock.lastCall?.[0].transcript
    // A dot matches no line break, so the pattern allows exactly three lines in this order, with
    // room for something before each name.
    expect(read, route).toMatch(/^.*Speaker B: Who comes\?\n.*Priya Nair: I do\.\n.*Kim Lee: I, too\.$/)
  }
})

/** For tests that only look at what the model is asked. */
function refuseToWrite() {
  const write = vi.fn<UserLanguageModel['write']>().mockRejectedValue(new Refusal(502, 'LANGUAGE_MODEL_FAILED', 'No'))
  // Set on the prototype, because the test cloud makes its own `LanguageModel` that a test cannot
  // reach.
  vi.spyOn(LanguageModel.prototype, 'of').mockReturnValue({ requireName: () => 'model', write })
  // Without this the mock would also answer in the tests that follow.
  onTestFinished(() => void vi.restoreAllMocks())
  return write
}

test('an action item is ticked and edited by its key, by the owner alone', async () => {
  const { cloud, mara, jonas, path, read } = await setUp()
  const item = `${path}/action-items/k1`
  // The only open item is ticked, so the count goes from 1 to 0.
  expect((await cloud.call(mara, 'PATCH', item, { done: true })).body).toMatchObject({
    success: true,
    key: 'k1',
    done: true,
    openActionItemCount: 0,
  })
  // Blanks at the ends are cut and those in the middle become one. `toEqual` also shows that the
  // reply names just the fields that were sent, without the count.
  expect((await cloud.call(mara, 'PATCH', item, { owner: '  Kim  Lee ', due: '' })).body).toEqual({
    success: true,
    key: 'k1',
    owner: 'Kim Lee',
    due: '',
  })
  // The empty `due` is read back as `null`, and `typed` lists only the owner: neither the tick nor
  // the emptied date counts as typed.
  expect((await read()).actionItems).toEqual([{ ...ITEM, owner: 'Kim Lee', done: true, typed: ['owner'] }])
  expect(await cloud.call(jonas, 'PATCH', item, { done: false })).toMatchObject({ status: 404 })
  // The recording is the account's own here, so the code tells that it is the item that is
  // missing.
  expect(await cloud.call(mara, 'PATCH', `${path}/action-items/k2`, { done: true })).toMatchObject({
    status: 404,
    body: { code: 'ACTION_ITEM_NOT_FOUND' },
  })
})
