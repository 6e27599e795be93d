import { settings } from '@bridge/namespaces/settings'
import { AIConsentModal } from '@renderer/components/consent/AIConsentModal'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ensureAIConsent, getAIConsentState, resetAIConsent, setAIConsent } from './index'
import { syncAIConsentToServer } from './report'

const REPORT = 'PUT /profiles/me/ai-consent'

function stored(status: string, version: number) {
  Object.assign(fakeDesktop.settings, {
    ai_data_sharing_consent: status,
    ai_data_sharing_consent_user: 'mara',
    ai_data_sharing_consent_at: '1000',
    ai_data_sharing_consent_version: String(version),
  })
}

function failWrites() {
  fakeDesktop.handle(settings.set, () => Promise.reject(new Error('disk full')))
}

beforeEach(async () => {
  await pushCurrentUserToMain('mara')
  await resetAIConsent()
})

test.each([
  ['granted', 1, 'granted'],
  ['granted', 0, 'unknown'],
  ['denied', 0, 'denied'],
  ['GRANTED', 1, 'unknown'],
])('a stored "%s" for version %i counts as %s', async (status, version, expected) => {
  stored(status, version)
  expect((await getAIConsentState(true)).status).toBe(expected)
})

test('a block holds for this run although it could not be stored', async () => {
  stored('granted', 1)
  failWrites()
  await expect(setAIConsent('denied')).rejects.toThrow('disk full')
  expect((await getAIConsentState(true)).status).toBe('denied')
})

test('the account hears of a decision once, and again after a failure', async () => {
  const cloud = fakeCloud()
  await storeSession()
  stored('granted', 1)
  cloud.answer(REPORT, json({}, 500), json({}))

  const answers = []
  for (const userId of [null, 'mara', 'mara', 'mara', 'tomas']) answers.push(await syncAIConsentToServer(userId))

  expect(answers).toEqual([false, false, true, true, false])
  expect(cloud.requestsOf(REPORT)).toHaveLength(2)
})

test('the next user inherits no decision, and none is reported in their name', async () => {
  const cloud = fakeCloud()
  stored('granted', 1)
  expect((await getAIConsentState(true)).status).toBe('granted')

  await storeSession({ userId: 'tomas' })
  await pushCurrentUserToMain('tomas')

  expect((await getAIConsentState()).status).toBe('unknown')
  expect(await syncAIConsentToServer('tomas')).toBe(false)
  expect(cloud.requestsOf(REPORT)).toEqual([])
})

test('who shares the computer keeps their own decision, and is not asked again after somebody else has decided', async () => {
  await setAIConsent('denied')
  await pushCurrentUserToMain('tomas')
  await setAIConsent('granted')

  for (const [userId, status] of [
    ['mara', 'denied'],
    ['tomas', 'granted'],
  ] as const) {
    await pushCurrentUserToMain(userId)
    const { unmount } = render(<AIConsentModal />)
    await expect.poll(() => fakeDesktop.settings.ai_data_sharing_consent_user).toBe(userId)
    expect([fakeDesktop.settings.ai_data_sharing_consent, (await getAIConsentState(true)).status]).toEqual([
      status,
      status,
    ])
    expect(page.getByRole('dialog').elements()).toEqual([])
    unmount()
  }
})

const allow = () => page.getByRole('button', { name: 'Allow', exact: true }).click()

test.each([
  { name: 'allowing', act: allow, granted: true },
  { name: 'denying', act: () => page.getByRole('button', { name: "Don't allow" }).click(), granted: false },
  { name: 'Escape', act: () => userEvent.keyboard('{Escape}'), granted: false },
  { name: 'a grant that cannot be stored', before: failWrites, act: allow, granted: false },
])('$name answers everybody who waits with $granted', async ({ before, act, granted }) => {
  stored('denied', 1)
  before?.()
  render(<AIConsentModal />)
  const waiting = Promise.all([ensureAIConsent(), ensureAIConsent('To write the summary.')])
  await expect.element(page.getByText('To write the summary.')).toBeVisible()

  await act()

  expect(await waiting).toEqual([granted, granted])
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})
