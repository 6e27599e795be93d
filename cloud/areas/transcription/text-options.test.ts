import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { sliceWav } from '@node/speech/wav-file'
import type { SessionsReply } from '@shared/cloud/sessions'
import type { TextOptions } from '@shared/cloud/transcription'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import type { TurnTranslations } from '@shared/cloud/translations'
import type { StartedUpload } from '@shared/cloud/uploads'
import { spreadTexts } from '@shared/time/spans'
import { startTestCloud } from '@test/fixtures/cloud'
import { putBytes } from '@test/fixtures/cloud/stored-files'
import { speech } from '@test/fixtures/engines'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { rewriterFor } from './text-options'

// biome-ignore format: a table
test.each<[options: TextOptions, language: string, heard: string, written: string]>([
  [{}, 'en', 'Um, call 555 010 0199!', 'Um, call 555 010 0199!'],
  [{ fillerWords: false }, 'en', 'Um, we uh start, hmm.', 'We start,'],
  [{ fillerWords: false }, 'de', 'Ähm, um acht Uhr.', 'Um acht Uhr.'],
  [{ fillerWords: false }, 'en', 'Uh.', ''],
  [{ piiRedaction: true }, 'en', 'Call 555 010-0199, room 42, on 27.12.2026.', 'Call ### ###-####, room 42, on 27.12.2026.'],
  [{ piiRedaction: true }, 'en', 'It is five five five oh one two three now', 'It is # # # # # # # now'],
  [{ piiRedaction: true }, 'en', 'Write to mara@example.com.', 'Write to [e-mail].'],
  [{ profanityFilter: true }, 'en', 'Oh shit, the Scunthorpe bus!', 'Oh s***, the Scunthorpe bus!'],
  [{ punctuate: false }, 'es', '¿Qué? It costs 3.5, no?', 'Qué It costs 3.5 no'],
  [{ formatText: false, punctuate: false }, 'en', 'Hello, Mara.', 'hello mara'],
])('%o in %s: "%s"', (options, language, heard, written) => {
  const words = spreadTexts(heard.split(' '), { start: 0, end: 9 })
  const rewritten = rewriterFor(options, language)(words)
  expect(rewritten.map(({ text }) => text).join(' ')).toBe(written)
})

test('a transcription follows its options, and its translation is queued', { timeout: 170_000 }, async () => {
  const cloud = await startTestCloud()
  writeModelsSource(cloud.modelsSource)
  const mara = await cloud.createAccount()
  const path = join(temporaryFolder(), 'Talk.wav')
  await sliceWav(speech.people.path, 0, 8, path)
  const sound = readFileSync(path)
  const file = { filename: 'Talk.wav', contentType: 'audio/wav', sizeBytes: sound.length }
  const { mediaId, uploadUrl } = (await cloud.call<StartedUpload>(mara, 'POST', '/upload/start', file)).body
  await putBytes(uploadUrl, sound, 'audio/wav')
  await cloud.call(mara, 'POST', '/upload/complete', { mediaId, skipAutoTranscription: true })
  const options = { punctuate: false, formatText: false, diarize: false, translateTo: 'fr' }
  await cloud.call(mara, 'POST', '/transcribe', { mediaId, ...options })

  const read = async () => (await cloud.call<SessionsReply>(mara, 'GET', '/sessions')).body.sessions[0]
  await expect.poll(read, { timeout: 150_000 }).toMatchObject({ media_status: 'completed' })
  const address = `/transcripts/${(await read())?.transcript_id}`
  const { transcript } = (await cloud.call<TranscriptReply>(mara, 'GET', address)).body
  expect(transcript.fullText).toMatch(/^[^A-Z.,]{20,}$/)
  expect(transcript.speakers).toEqual([])
  const { translations } = (await cloud.call<TurnTranslations>(mara, 'GET', `${address}/turn-translations`)).body
  expect(translations).toMatchObject([{ language: 'fr' }])
})
