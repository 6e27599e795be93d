/*
 * Compares how long a frame takes while a calendar week scrolls with its events shown and with
 * them hidden. The seed stores the events before `measure` opens the calendar and waits for them
 * to be drawn. `scroll` then times the same grid in both states, and the rounds add up to one list
 * of frame times for each state, from which the ratios are made.
 */
import { setConnection, storeEvent } from '@cloud/areas/calendar/events'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import type { Locator, Page } from 'playwright-core'
import { type Figure, percentile } from './figures'
import { timeScrolling } from './page-use'
import { withLibraryOf } from './signed-in-library'

const RECORDINGS = 1000
const EVENTS = 200
const ROUNDS = 8
const FRAMES = 100
const PIXELS_A_FRAME = 20

/** Spread over the hours of a fortnight, so that any week has its half. */
export default () =>
  withLibraryOf(RECORDINGS, measure, {
    seed({ service: { store } }, { id }) {
      setConnection(store, id, { provider: 'google', isValid: true, mayRead: true })
      const today = new Date().setHours(0, 0, 0, 0)
      for (let index = 0; index < 2 * EVENTS; index++) {
        // Index 15 gives 15 % 14 - 7 = -6 days and one step of 50 minutes, so 00:50 six days ago.
        // The last step is the 28th, at 23:20, so in a day of 24 hours no event runs past
        // midnight.
        const startsAt = today + ((index % 14) - 7) * DAY + Math.floor(index / 14) * 50 * MINUTE
        const event = { title: `Meeting ${index}`, startsAt, endsAt: startsAt + HOUR / 2, attendees: ['Ann Berg'] }
        storeEvent(store, id, 'google', { ...event, isAllDay: false, isWeekly: false, meetingUrl: null })
      }
    },
  })

async function measure(page: Page): Promise<Figure[]> {
  await page.locator('[data-nav=calendar]').click()
  // A day gets 28 or 29 of the 400 events, so a week can hold slightly fewer than 200. Waiting for
  // the 181st leaves room for that.
  await page
    .locator('[data-calendar-item=meeting]')
    .nth(EVENTS - 20)
    .waitFor()
  const week = page.locator('[data-calendar-week]')
  const empty: number[] = []
  const full: number[] = []
  // In turns, so that a busy moment of the machine hits both alike.
  for (let round = 0; round < ROUNDS; round++) {
    empty.push(...(await scroll(week, false)))
    full.push(...(await scroll(week, true)))
  }
  return [
    { name: 'median', share: 0.5, atMost: 1.05 },
    { name: '19 of 20', share: 0.95, atMost: 1.2 },
  ].map(({ name, share, atMost }) => {
    const [ours, bare] = [percentile(full, share), percentile(empty, share)]
    return {
      name: `a frame while a week with 200 events scrolls, beside an empty one, ${name}`,
      value: ours / bare,
      unit: '×',
      atMost,
      detail: `${ours.toFixed(1)} ms and ${bare.toFixed(1)} ms`,
    }
  })
}

async function scroll(week: Locator, hasEvents: boolean): Promise<number[]> {
  await week.evaluate((grid, hasEvents) => {
    // Hidden items stay in the page, so both lists come from one grid.
    for (const item of grid.querySelectorAll('li')) item.style.display = hasEvents ? '' : 'none'
  }, hasEvents)
  // All of it is painted anew first.
  await timeScrolling(week, PIXELS_A_FRAME, FRAMES)
  return timeScrolling(week, PIXELS_A_FRAME, FRAMES)
}
