import { useAuthStore } from '@renderer/lib/account/auth-store'
import type { UserProfile } from '@shared/cloud/account'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { defaultRetranscribeLanguage } from './retranscribe-language'
import { TranscriptQualityBanner } from './TranscriptQualityBanner'

test.each([
  ['fr', 'en', 'fr'],
  ['fr', 'fr', ''],
  ['en_uk', 'en', ''],
  ['', 'en', ''],
  ['auto', 'en', ''],
  [null, null, ''],
  ['xx', 'en', ''],
])('someone who prefers %j is offered for a transcript in %j: %j', (preferred, detected, expected) => {
  expect(defaultRetranscribeLanguage(preferred, detected)).toBe(expected)
})

test('a transcript in a wrong language is written again in the person’s own, or it is said why not', async () => {
  await storeSession()
  useAuthStore.setState({ userProfile: { preferred_language: 'fr' } as UserProfile })
  const cloud = fakeCloud()
  const toasts = watchToasts()
  const request = 'POST /media/m1/retranscribe'
  cloud.answer(request, json({ code: 'ALREADY_RETRANSCRIBED', error: 'no' }, 409))
  render(inReader(<TranscriptQualityBanner recording={openRecording({ id: 't1', mediaId: 'm1', language: 'en' })} />))
  await page.getByRole('button', { name: 'Transcribe again' }).click()
  await expect.poll(toasts).toContainEqual(expect.stringContaining('already transcribed again'))
  expect(await cloud.requestsOf(request)[0]?.json()).toEqual({ language: 'fr' })
})
