/*
 * Times how soon another page of the application is drawn after a click in its sidebar, with 1,000
 * recordings in the library. Six pages are visited in ten rounds, which gives 60 times, and the
 * first round is also judged by itself.
 */
import type { Page } from 'playwright-core'
import { type Figure, median, percentile } from './figures'
import { withLibraryOf } from './signed-in-library'

const RECORDINGS = 1000
const ROUNDS = 10
/**
 * Neighbours need different titles, also the last line and the first one of the next round: a
 * click that leaves the title as it was would never end the wait in timePageChange.
 */
const LINES = ['calendar', 'all', 'ask', 'settings', 'people', 'home']

export default () => withLibraryOf(RECORDINGS, measure)

async function measure(page: Page): Promise<Figure[]> {
  await page.locator('[data-nav=all]').getByText('1,000').waitFor()

  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    for (const line of LINES) times.push(await timePageChange(page, line))
  }
  const firstVisits = times.slice(0, LINES.length)
  const detail = LINES.map((line, index) => `${line} ${firstVisits[index]?.toFixed(0)}`).join(', ')
  return [
    { name: 'a change of page, median', value: median(times), unit: 'ms', atMost: 100 },
    { name: 'a change of page, 9 of 10', value: percentile(times, 0.9), unit: 'ms', atMost: 100 },
    { name: 'the first visit of a page, median', value: median(firstVisits), unit: 'ms', atMost: 100, detail },
  ]
}

/** From the click on a sidebar line until the frame with the new page's title has been drawn. */
function timePageChange(page: Page, line: string): Promise<number> {
  return page.evaluate(async (line) => {
    const title = () => document.querySelector('h1')?.textContent
    await new Promise((resolve) => requestIdleCallback(resolve))
    const before = title()
    const start = performance.now()
    document.querySelector<HTMLElement>(`[data-nav=${line}]`)?.click()
    do await new Promise(requestAnimationFrame)
    while (!title() || title() === before)
    // A frame callback runs before its frame is painted, so a timer set there ends the measurement
    // after the painting.
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - start
  }, line)
}
