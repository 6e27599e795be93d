import type { UserLanguageModel } from '@cloud/areas/ai/language-model'
import type { TranscriptDetail, TranscriptReply } from '@shared/cloud/transcripts'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { writeModelsSource } from '@test/fixtures/models-source'
import { expect, test, vi } from 'vitest'
import { writeAnalysis } from './write-analysis'

const ITEM = { key: 'k1', action: 'Order the signs', owner: 'A', due: null, done: false }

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
  expect(await cloud.call(mara, 'POST', regenerate)).toMatchObject({ status: 409, body: { code: 'NO_LANGUAGE_MODEL' } })
  expect((await read()).summaryMarkdown).toBeNull()

  writeModelsSource(cloud.modelsSource)
  expect(await cloud.call(jonas, 'POST', regenerate)).toMatchObject({ status: 404 })
  expect(await cloud.call(mara, 'POST', regenerate, { style: 'brief', detail: 'detailed' })).toMatchObject({
    status: 200,
    body: { summaryStyle: 'brief' },
  })
  expect(await read()).toMatchObject({
    summaryMarkdown: expect.stringContaining('Key Takeaways'),
    sentimentMarkdown: expect.stringContaining('Rating'),
  })

  expect((await cloud.call(mara, 'POST', `${path}/generate-chapters`)).status).toBe(200)
  expect((await read()).chaptersLlm).toMatchObject([{ start: 0, headline: expect.any(String) }])
})

test('the summary is asked for as the account has chosen', async () => {
  const { cloud, mara, read } = await setUp()
  const promptFor = async (choice: Parameters<typeof writeAnalysis>[4] = {}) => {
    const write = vi.fn().mockRejectedValue(new Error('Only the prompt is looked at'))
    const model = { write } as unknown as UserLanguageModel
    const { signal } = new AbortController()
    await writeAnalysis(cloud.service.store, mara.id, model, await read(), choice, signal).catch(() => {})
    return write.mock.calls[0]?.[0].prompt
  }
  expect(await promptFor()).not.toMatch(/interview|Be thorough|\*\*bold\*\*/i)
  const choices = { summary_style: 'interview', summary_detail: 'detailed', summary_bold_keywords: true }
  await cloud.call(mara, 'PUT', '/notifications/preferences', choices)
  const prompt = await promptFor()
  for (const part of [/interview/i, 'Be thorough', '**bold**']) expect(prompt).toMatch(part)
  expect(await promptFor({ detail: 'standard' })).not.toContain('Be thorough')
})

test('an action item is ticked and edited by its key, by the owner alone', async () => {
  const { cloud, mara, jonas, path, read } = await setUp()
  const item = `${path}/action-items/k1`
  expect((await cloud.call(mara, 'PATCH', item, { done: true })).body).toMatchObject({
    success: true,
    key: 'k1',
    done: true,
    openActionItemCount: 0,
  })
  expect((await cloud.call(mara, 'PATCH', item, { owner: '  Kim  Lee ', due: '' })).body).toEqual({
    success: true,
    key: 'k1',
    owner: 'Kim Lee',
    due: '',
  })
  expect((await read()).actionItems).toEqual([{ ...ITEM, owner: 'Kim Lee', done: true }])
  expect(await cloud.call(jonas, 'PATCH', item, { done: false })).toMatchObject({ status: 404 })
  expect(await cloud.call(mara, 'PATCH', `${path}/action-items/k2`, { done: true })).toMatchObject({
    status: 404,
    body: { code: 'ACTION_ITEM_NOT_FOUND' },
  })
})
