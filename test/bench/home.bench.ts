import { SECOND } from '@shared/time/durations'
import type { Page } from 'playwright-core'
import { compare, type Figure } from './figures'
import { withLibraryOf } from './signed-in-library'

/** A visit takes some 30 ms, give or take 10. */
const VISITS = 41
const STARTS = 11

/** As many recordings as a start shows before it knows the rest, so that only a growing library makes a difference. */
const FIRST_ROWS = 200

export default () => withLibraryOf(10_000, (full) => withLibraryOf(FIRST_ROWS, (few) => measure(full, few)))

async function measure(full: Page, few: Page): Promise<Figure[]> {
  for (const page of [full, few]) await visit(page)
  return [
    ratio(
      `Home with 10,000 recordings, beside one with ${FIRST_ROWS}`,
      await compare(
        VISITS,
        () => visit(full),
        () => visit(few),
      ),
    ),
    ratio(
      'the same after a reload',
      await compare(
        STARTS,
        () => reload(full),
        () => reload(few),
      ),
    ),
  ]
}

/** From the click in the sidebar until the board is drawn. */
async function visit(page: Page): Promise<number> {
  await page.locator('[data-nav=settings]').click()
  await page.locator('[data-home-face]').waitFor({ state: 'detached' })
  return page.evaluate(untilBoardIsDrawn, '[data-nav=home]')
}

async function reload(page: Page): Promise<number> {
  await page.reload({ waitUntil: 'commit' })
  const ms = await page.evaluate(untilBoardIsDrawn, null)
  // The whole list is read and written after that, which must not slow the other start.
  await page.waitForTimeout(3 * SECOND)
  return ms
}

/** Runs in the page, whose next work would delay an answer: since the click on this link, or since the page began. */
async function untilBoardIsDrawn(link: string | null): Promise<number> {
  let start = 0
  if (link) {
    await new Promise((resolve) => requestIdleCallback(resolve))
    start = performance.now()
    document.querySelector<HTMLElement>(link)?.click()
  }
  do {
    await new Promise(requestAnimationFrame)
    if (performance.now() - start > 60_000) throw new Error('Home shows no board')
  } while (!document.querySelector('[data-home-face=working]'))
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - start
}

function ratio(name: string, { ours, baseline, ratio }: Awaited<ReturnType<typeof compare>>): Figure {
  const detail = `${ours.toFixed(0)} ms against ${baseline.toFixed(0)} ms`
  return { name, value: ratio, unit: '×', atMost: 1.2, detail }
}
