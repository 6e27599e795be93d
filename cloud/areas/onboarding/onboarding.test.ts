import type { FeedbackClaim, FeedbackEligibility } from '@shared/cloud/feedback'
import type { OnboardingRecord } from '@shared/cloud/onboarding'
import { DAY, SECOND } from '@shared/time/durations'
import { startTestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

test('the first time of a step stands, and the service finds the steps that it can see', async () => {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  const read = async () => (await cloud.call<OnboardingRecord>(mara, 'GET', '/onboarding/checklist')).body
  const mark = (step: string, at: string) =>
    cloud.call(mara, 'PATCH', '/onboarding/checklist', { checklist: { [step]: at } })
  expect(await read()).toEqual({ checklist: {}, job: null, captionsFirst: false })

  const at = '2026-10-01T08:00:00.000Z'
  await mark('first_export', at)
  await mark('first_export', '2026-10-02T08:00:00.000Z')
  expect((await mark('first_transcript', at)).status).toBe(400)

  const [recording] = seedTranscripts(cloud, mara, [{}])
  expect((await read()).checklist).toMatchObject({ first_export: at, first_transcript: expect.any(String) })
  await cloud.call(mara, 'DELETE', `/transcripts/${recording?.id}`)
  expect((await read()).checklist).toHaveProperty('first_transcript')
  expect((await cloud.call<OnboardingRecord>(jonas, 'GET', '/onboarding/checklist')).body.checklist).toEqual({})
})

test.each([
  { useCases: [], job: null, captionsFirst: false },
  { useCases: ['meetings', 'ideas'], job: 'record', captionsFirst: false },
  { useCases: ['podcasts'], job: 'file', captionsFirst: false },
  { useCases: ['accessibility'], job: 'record', captionsFirst: true },
])('whoever came for $useCases starts with $job', async ({ useCases, ...suggested }) => {
  const cloud = await startTestCloud()
  const mara = await cloud.createAccount()
  const answers = { useCases, referral: null }
  expect((await cloud.call(mara, 'PUT', '/onboarding/answers', answers)).body).toMatchObject(suggested)
})

test('somebody who knows the application is asked for feedback once, and then left alone', async () => {
  const cloud = await startTestCloud()
  cloud.setAccessTokenLifetime((30 * DAY) / SECOND)
  const mara = await cloud.createAccount()
  const ask = async () =>
    (await cloud.call<FeedbackEligibility>(mara, 'GET', '/feedback/checkin/eligibility?platform=desktop')).body
  const claim = async () =>
    (await cloud.call<FeedbackClaim>(mara, 'POST', '/feedback/checkin/shown', { platform: 'desktop' })).body
  expect(await ask()).toEqual({ eligible: false, reasons: ['new_account', 'few_recordings'] })
  expect(await claim()).toMatchObject({ claimed: false })

  seedTranscripts(cloud, mara, [{}, {}, {}])
  cloud.advanceClock(8 * DAY)
  expect(await ask()).toEqual({ eligible: true, reasons: [] })
  expect((await Promise.all([claim(), claim()])).map(({ claimed }) => claimed).sort()).toEqual([false, true])
  expect(await ask()).toEqual({ eligible: false, reasons: ['asked_recently'] })
})
