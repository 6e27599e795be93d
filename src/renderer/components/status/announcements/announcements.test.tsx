/*
 * Checks when an announcement strip dismisses itself, using a faked interval clock and a faked
 * window focus. One test walks a `once` strip through its pauses up to the last second; the other
 * shows that unfolded and persistent strips stay.
 */
import type { Announcement } from '@shared/cloud/announcements'
import { MINUTE, SECOND } from '@shared/time/durations'
import { render } from '@test/pages/render'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import AnnouncementStrip from './AnnouncementStrip'

/**
 * The content has several lines, so the strip offers the "Show more" button that the tests focus
 * and click.
 */
const NEWS: Announcement = {
  id: 'a1',
  title: 'Faster search',
  content: 'It is here.\n\nTry it today.',
  category: 'feature',
  display_mode: 'once',
  is_read: false,
  created_at: '2026-01-01T00:00:00Z',
}

const hasFocus = vi.spyOn(document, 'hasFocus')

beforeEach(() => {
  hasFocus.mockReturnValue(true)
  // Only the interval functions are faked. `expect.element` retries on real timeouts, which would
  // stand still if those were faked too.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
})
afterEach(() => vi.useRealTimers())

function show(differences?: Partial<Announcement>) {
  const onDismiss = vi.fn()
  // Out of the reach of a pointer that an earlier test left lying about.
  render(
    <div className="pointer-events-none">
      <AnnouncementStrip announcement={{ ...NEWS, ...differences }} onDismiss={onDismiss} />
    </div>,
  )
  return onDismiss
}

const moreButton = () => page.getByRole('button', { name: 'Show more' }).element() as HTMLElement

test('one that shows once leaves by itself, but only after the person had time to see it', () => {
  const onDismiss = show()
  // One second short of the twelve, so any second wrongly counted during the pauses below would
  // dismiss it.
  vi.advanceTimersByTime(11 * SECOND)

  hasFocus.mockReturnValue(false)
  vi.advanceTimersByTime(MINUTE)
  hasFocus.mockReturnValue(true)
  moreButton().focus()
  vi.advanceTimersByTime(MINUTE)
  expect(onDismiss).not.toHaveBeenCalled()

  moreButton().blur()
  vi.advanceTimersByTime(SECOND)
  expect(onDismiss).toHaveBeenCalledOnce()
})

test('a persistent one stays, and so does one that was unfolded', async () => {
  const onDismissUnfolded = show()
  moreButton().click()
  // Waits until the unfolded state is rendered before time moves on.
  await expect.element(page.getByRole('button', { name: 'Show less' })).toBeVisible()
  const onDismissPersistent = show({ display_mode: 'persistent' })

  vi.advanceTimersByTime(MINUTE)
  expect([onDismissUnfolded.mock.calls, onDismissPersistent.mock.calls]).toEqual([[], []])
})
