import { useAuthStore } from '@renderer/lib/account/auth-store'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { rememberChosenLanguage } from '@renderer/lib/transcript/chosen-languages'
import type { UserProfile } from '@shared/cloud/account'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, onTestFinished, test } from 'vitest'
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

const again = page.getByRole('button', { name: 'Transcribe again' })
const QUOTE = 'GET /media/m1/improve-accuracy'

/** A recording that was transcribed as Welsh, for somebody who speaks French. */
async function open(otherLanguages: string[] = []) {
  await storeSession()
  useAuthStore.setState({ userProfile: { preferred_language: 'fr' } as UserProfile })
  onTestFinished(() => queryClient.clear())
  const others = otherLanguages.map((language, index) => ({ id: `other${index}`, language }))
  queryClient.setQueryData(queryKeys.transcripts, [{ id: 't1', language: 'cy' }, ...others])
  const cloud = fakeCloud()
  cloud.answer(QUOTE, json({ minutes: 1 }))
  const show = () =>
    render(inReader(<TranscriptQualityBanner recording={openRecording({ id: 't1', mediaId: 'm1', language: 'cy' })} />))
  return { cloud, show }
}

test('no question about a language that the person has other recordings in or has named, nor where nothing could be done', async () => {
  const known = await open(['cy'])
  known.show()
  expect(known.cloud.requestsOf(QUOTE)).toEqual([])

  const named = await open(['en'])
  rememberChosenLanguage('cy')
  named.show()
  expect(named.cloud.requestsOf(QUOTE)).toEqual([])
  localStorage.clear()

  const { cloud, show } = await open(['en'])
  cloud.answer(QUOTE, json({ code: 'AUDIO_UNAVAILABLE', error: 'no' }, 409))
  show()
  await expect.poll(() => cloud.requestsOf(QUOTE)).toHaveLength(1)
  expect(again.elements()).toEqual([])
})

test('a transcript in a wrong language is written again in the person’s own, or it is said why not', async () => {
  const { cloud, show } = await open(['en'])
  const toasts = watchToasts()
  const request = 'POST /media/m1/retranscribe'
  cloud.answer(request, json({ code: 'ALREADY_RETRANSCRIBED', error: 'no' }, 409))
  show()
  await again.click()
  await expect.poll(toasts).toContainEqual(expect.stringContaining('already transcribed again'))
  expect(await cloud.requestsOf(request)[0]?.json()).toEqual({ language: 'fr' })
})
