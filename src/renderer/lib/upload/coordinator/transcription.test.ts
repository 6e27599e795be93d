import { rememberScreenStartLanguage, screenStartLanguageFor } from '@renderer/lib/recording/screen-start-choices'
import { type CloudAnswer, fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { expect, test, vi } from 'vitest'
import { triggerTranscription } from './transcription'

const started = json({ jobId: 'j', mediaId: 'm', status: 'queued' })
const refused = (code: string, more: object = {}, status = 409) => json({ code, error: `No: ${code}`, ...more }, status)
const notLinkable = (reason: string) => refused('LINKED_MEDIA_NOT_ELIGIBLE', { reason })
const videoLeg = refused('DUAL_TRACK_VIDEO_LEG', { audioMediaId: 'found', audioStatus: 'queued' })

const AUDIO = 'audio + video'

// biome-ignore format: a table
test.each<{ when: string; answers: CloudAnswer[]; audio?: string | null; starts: string[]; error?: string }>([
  { when: 'it starts', answers: [started], starts: [AUDIO] },
  { when: 'there is no sound file', answers: [started], audio: null, starts: ['video'] },
  { when: 'the service has a weak moment', answers: [json({}, 500), started], starts: [AUDIO, AUDIO] },
  { when: 'the service is gone', answers: [unreachable], starts: [AUDIO, AUDIO, AUDIO], error: 'Network error' },
  { when: 'the sound is still taken out', answers: [refused('AUDIO_EXTRACTION_IN_PROGRESS'), started], starts: [AUDIO, AUDIO] },
  { when: 'the sound is damaged', answers: [refused('FILE_PROCESSING_FAILED', {}, 400), started], starts: [AUDIO, 'video'] },
  { when: 'the service knows a sound file', answers: [videoLeg, started], audio: null, starts: ['video', 'found + video'] },
  { when: 'it runs already', answers: [refused('ALREADY_TRANSCRIBING')], starts: [AUDIO] },
  { when: 'the video has its text', answers: [notLinkable('already_completed')], starts: [AUDIO] },
  { when: 'the linked file is no video', answers: [notLinkable('not_video')], starts: [AUDIO], error: 'No: LINKED' },
])('when $when', async ({ answers, audio = 'audio', starts, error }) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer('POST /transcribe', ...answers)
  rememberScreenStartLanguage('rec', 'de')

  let outcome: string | undefined
  triggerTranscription({ sessionId: 'rec' }, 'video', audio).then(
    () => {
      outcome = ''
    },
    (failure: Error) => {
      outcome = failure.message
    },
  )
  while (outcome === undefined) await vi.advanceTimersByTimeAsync(500)
  vi.useRealTimers()

  const requests = await Promise.all(cloud.requestsOf('POST /transcribe').map((request) => request.json()))
  expect(requests.map((request) => [request.mediaId, request.linkedMediaId].filter(Boolean).join(' + '))).toEqual(starts)
  expect(requests.every(({ language }) => language === 'de')).toBe(true)
  expect(outcome).toMatch(error ?? /^$/)
  expect(screenStartLanguageFor('rec')).toBe(error ? 'de' : null)
})
