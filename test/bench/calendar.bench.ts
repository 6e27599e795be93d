import { setConnection, storeEvent } from '@cloud/areas/calendar/events'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import type { Page } from 'playwright-core'
import { type Figure, median, percentile } from './figures'
import { timeScrolling } from './page-use'
import { withLibraryOf } from './signed-in-library'

const RECORDINGS = 1000
const EVENTS = 200
const FRAMES = 600
const PIXELS_A_FRAME = 20

/** Spread over the hours of a fortnight, so that any week has its half. */
export default () =>
  withLibraryOf(RECORDINGS, measure, {
    seed({ service: { store } }, { id }) {
      setConnection(store, id, { provider: 'google', isValid: true, mayRead: true })
      const today = new Date().setHours(0, 0, 0, 0)
      for (let index = 0; index < 2 * EVENTS; index++) {
        const startsAt = today + ((index % 14) - 7) * DAY + Math.floor(index / 14) * 50 * MINUTE
        const event = { title: `Meeting ${index}`, startsAt, endsAt: startsAt + HOUR / 2, attendees: ['Ann Berg'] }
        storeEvent(store, id, 'google', { ...event, isAllDay: false, isWeekly: false, meetingUrl: null })
      }
    },
  })

async function measure(page: Page): Promise<Figure[]> {
  await page.locator('[data-nav=calendar]').click()
  await page
    .locator('[data-calendar-item=meeting]')
    .nth(EVENTS - 20)
    .waitFor()
  const week = page.locator('[data-calendar-week]')
  const display = median(await timeScrolling(week, 0, FRAMES))
  const frames = await timeScrolling(week, PIXELS_A_FRAME, FRAMES)
  const detail = `a frame at rest takes ${display.toFixed(1)} ms`
  return [
    {
      name: 'a frame while a week with 200 events scrolls, median',
      value: median(frames) / display,
      unit: '×',
      atMost: 1.05,
      detail,
    },
    {
      name: 'a frame while a week with 200 events scrolls, 19 of 20',
      value: percentile(frames, 0.95) / display,
      unit: '×',
      atMost: 1.2,
    },
  ]
}
