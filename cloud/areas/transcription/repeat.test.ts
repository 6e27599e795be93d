import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { sliceWav } from '@node/speech/wav-file'
import type { FinalizedMeeting, MeetingSavedReply } from '@shared/cloud/meetings'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { speech } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { wordErrors } from '@test/fixtures/speech-scores'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'

test('a live transcript is replaced by a better one with the same names, and comes back on request', {
  timeout: 180_000,
}, async () => {
  const cloud = await startTestCloud()
  writeModelsSource(cloud.modelsSource)
  const [mara, jonas] = await cloud.createTwoAccounts()
  const truth = speech.people.truth.segments.filter(({ end }) => end < 20)
  const wavPath = join(temporaryFolder(), 'part.wav')
  const duration = (truth.at(-1)?.end ?? 0) + 0.2
  await sliceWav(speech.people.path, 0, duration, wavPath)
  const meeting: FinalizedMeeting = {
    meetingSessionId: 'ms-1',
    title: 'Demo',
    attendees: [],
    notes: '',
    segments: [{ start: 0, end: duration * 1000, text: 'Misheard.', speaker: '0:A' }],
    speakerMap: { '0:A': 'Anna' },
    sources: {},
    templateId: null,
    projectId: null,
  }
  const form = new FormData()
  form.append('meeting', JSON.stringify(meeting))
  form.append('audio', new Blob([readFileSync(wavPath)], { type: 'audio/wav' }), 'part.wav')
  const headers = { Authorization: `Bearer ${cloud.signIn(mara).access_token}` }
  const saved = await fetch(`${cloud.url}/api/v1/protected/meetings/finalizeMeetingNotes`, {
    method: 'POST',
    headers,
    body: form,
  })
  const { mediaId, transcriptId } = (await saved.json()) as MeetingSavedReply
  const improve = `/media/${mediaId}/improve-accuracy`
  const read = async () =>
    (await cloud.call<TranscriptReply>(mara, 'GET', `/transcripts/${transcriptId}`)).body.transcript
  const show = (to: string) => cloud.call(mara, 'POST', `/media/${mediaId}/transcript-version`, { to })

  await expect.poll(async () => (await cloud.call(mara, 'GET', improve)).body).toEqual({ minutes: 1 })
  expect([(await cloud.call(jonas, 'POST', improve, {})).status, (await show('latest')).status]).toEqual([404, 404])
  expect((await cloud.call(mara, 'POST', improve, {})).body).toMatchObject({ success: true, transcriptId })
  expect((await cloud.call(mara, 'POST', improve, {})).body).toMatchObject({ code: 'ALREADY_RETRANSCRIBED' })
  expect(await read()).toMatchObject({ fullText: 'Misheard.', qualityCheck: { retranscribe: { status: 'requested' } } })

  await expect
    .poll(async () => (await read()).versions, { timeout: 170_000 })
    .toEqual({ showing: 'latest', other: 'original' })
  const better = await read()
  expect(wordErrors(truth, better.segments).errors).toBeLessThanOrEqual(2)
  expect(better).toMatchObject({
    speakerNames: ['Anna'],
    mediaStatus: 'completed',
    qualityCheck: { retranscribe: { status: 'completed' } },
  })
  expect(new Set(better.segments.map(({ speaker }) => speaker))).toEqual(new Set(['0:A']))

  expect((await show('original')).body).toMatchObject({ success: true, showing: 'original', transcriptId })
  expect(await read()).toMatchObject({ fullText: 'Misheard.', versions: { showing: 'original', other: 'latest' } })
  await show('latest')
  expect((await read()).fullText).toBe(better.fullText)
})

test('a computer is told why the cloud cannot improve its recording', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const [words, hidden] = seedTranscripts(cloud, mara, [{}, { syncScope: 'private' }])
  const ask = async (account: typeof mara, mediaId = '') => {
    const path = `/media/${mediaId}/retranscribe-full`
    const replies = [await cloud.call(account, 'GET', `${path}/quote`), await cloud.call(account, 'POST', path, {})]
    return replies.map(({ body }) => (body as { code: string }).code)
  }
  expect(await ask(mara, words?.mediaId)).toEqual(['TRANSCRIPT_ONLY', 'TRANSCRIPT_ONLY'])
  expect(await ask(mara, hidden?.mediaId)).toEqual(['PRIVATE', 'PRIVATE'])
  expect(await ask(jonas, words?.mediaId)).toEqual(['MEDIA_NOT_FOUND', 'MEDIA_NOT_FOUND'])
})
