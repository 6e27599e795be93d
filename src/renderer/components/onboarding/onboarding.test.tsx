/*
 * Checks the onboarding record, the sums of the checklist, the two dialogs and the animated
 * counter in a real browser page. A fake cloud gives the prepared answers and keeps the requests,
 * so the tests can count what was sent and read it back. Sent steps are remembered for each user,
 * which is why tests sign in under ids of their own.
 */
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { CHECKLIST_ITEMS, getLevel, summarizeChecklist, TOTAL_XP } from '@renderer/lib/onboarding/checklist'
import { markOnboardingItem, ONBOARDING_UPDATED_EVENT } from '@renderer/lib/onboarding/record'
import { fakeCloud, json, storeSession, unreachable } from '@test/pages/fake-cloud'
import { render } from '@test/pages/render'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { CalendarConnectDialog } from './CalendarConnectDialog'
import { AnimatedCounter } from './CelebrationOverlay'
import { WelcomeModal } from './WelcomeModal'

const CHECKLIST = '/onboarding/checklist'

/**
 * Sets both the stored session and the user in the auth store, so that the two name the same id.
 */
async function signIn(id: string) {
  await storeSession({ userId: id })
  useAuthStore.setState({ user: { id } as never })
}

beforeEach(() => {
  // Registered before the test body runs, so the user is signed out again even when the test
  // fails.
  onTestFinished(() => useAuthStore.setState(useAuthStore.getInitialState()))
})

test('each step is sent once for a user, and again after a failure', async () => {
  const cloud = fakeCloud()
  // The first PATCH fails, and the ones after it succeed.
  cloud.answer(`PATCH ${CHECKLIST}`, unreachable, json({}))
  const updated = vi.fn()
  window.addEventListener(ONBOARDING_UPDATED_EVENT, updated)
  onTestFinished(() => window.removeEventListener(ONBOARDING_UPDATED_EVENT, updated))

  // Nobody is signed in yet, so nothing may be sent.
  expect(await markOnboardingItem('first_enhance')).toBe(false)
  expect(cloud.requestsOf('PATCH')).toEqual([])

  await signIn('once')
  expect(await markOnboardingItem('first_enhance')).toBe(false)
  expect(updated).not.toHaveBeenCalled()
  // Two calls at the same moment make one request: the first reports true, the second false. The
  // failure before must not count as sent, or both would be false.
  expect(await Promise.all([markOnboardingItem('first_enhance'), markOnboardingItem('first_enhance')])).toEqual([
    true,
    false,
  ])
  await signIn('other')
  expect(await markOnboardingItem('first_enhance')).toBe(true)
  // Once for each user who got through; neither the failed call nor the doubled one announces
  // anything.
  expect(updated).toHaveBeenCalledTimes(2)
  expect(await cloud.requestsOf('PATCH').at(-1)?.json()).toEqual({
    checklist: { first_enhance: expect.stringMatching(/^\d{4}-.*Z$/) },
  })
})

test('all six steps make a master, and no other step counts', () => {
  // Both sides of each threshold: a level begins at exactly 40, 80 and 130 points.
  expect([0, 39, 40, 79, 80, 129, 130].map(getLevel)).toEqual([
    ...['Newcomer', 'Newcomer', 'Scribe', 'Scribe', 'Expert', 'Expert', 'Master'],
  ])
  const all = Object.fromEntries(CHECKLIST_ITEMS.map(({ id }) => [id, '2026-10-01T08:00:00Z']))
  expect(summarizeChecklist(all)).toEqual({
    ...{ completedCount: 6, earnedXP: TOTAL_XP, level: 'Master', isAllComplete: true },
  })
  // Still six keys, but `welcome_seen` is no step of the checklist and can't stand in for the
  // missing export.
  const { first_export: _, ...five } = all
  expect(summarizeChecklist({ ...five, welcome_seen: 'x' })).toMatchObject({ completedCount: 5, isAllComplete: false })
})

test.each(['Escape', 'Close', 'Look around'])(
  'the welcome closes with %s, and only the account remembers it',
  async (way) => {
    // One id for each way of closing, since a step already sent for a user would not be sent again
    // and the poll below would wait in vain.
    await signIn(`welcome-${way}`)
    const cloud = fakeCloud()
    cloud.answer(`PATCH ${CHECKLIST}`, json({}))
    const onComplete = vi.fn()
    const stored = localStorage.length
    render(<WelcomeModal open onComplete={onComplete} />)
    // Look around is on the second step, so the questions are skipped first.
    if (way === 'Look around') await page.getByRole('button', { name: 'Skip' }).click()
    if (way === 'Escape') await userEvent.keyboard('{Escape}')
    else await page.getByRole('button', { name: way }).click()
    await expect.poll(() => cloud.requestsOf('PATCH')).toHaveLength(1)
    expect(onComplete).toHaveBeenCalledOnce()
    expect(localStorage.length).toBe(stored)
  },
)

test('a click beside the calendar dialog leaves it open, and Skip says where it was skipped', async () => {
  await signIn('calendar')
  const cloud = fakeCloud()
  cloud.answer('GET /calendar/connections', json({ connections: [] }))
  cloud.answer('POST /events', json({}))
  const onClose = vi.fn()
  render(<CalendarConnectDialog open onClose={onClose} />)
  await expect.element(page.getByRole('dialog', { name: 'Connect your calendar' })).toBeVisible()
  // A point near the left edge, beside the dialog. Had this closed it, `onClose` would not end at
  // exactly one call.
  document.elementFromPoint(5, 400)?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await page.getByRole('button', { name: 'Skip' }).click()
  expect(onClose).toHaveBeenCalledOnce()

  // A body can be read only once and the poll reads it repeatedly, hence the clone.
  const events = () => Promise.all(cloud.requestsOf('POST /events').map((request) => request.clone().json()))
  await expect.poll(events).toEqual([
    { name: 'calendar_step_shown', properties: { placement: 'getting_started' } },
    { name: 'calendar_step_skipped', properties: { placement: 'getting_started' } },
  ])
})

test('a counter ends on its number', async () => {
  const { container, rerender } = render(<AnimatedCounter target={120} duration={50} />)
  await expect.poll(() => container.textContent).toBe('120')
  // The same counter has to run down again, and 0 must show as a number rather than as nothing.
  rerender(<AnimatedCounter target={0} />)
  await expect.poll(() => container.textContent).toBe('0')
})
