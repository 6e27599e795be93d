import { SECOND } from '@shared/time/durations'
import type { Page } from 'playwright-core'
import { compare, type Figure } from './figures'
import { withLibraryOf } from './signed-in-library'

/** A visit takes some 30 ms, give or take 10. */
const VISITS = 41
const STARTS = 11

export default () => withLibraryOf(10_000, (full) => withLibraryOf(10, (few) => measure(full, few)))

async function measure(full: Page, few: Page): Promise<Figure[]> {
  for (const page of [full, few]) await visit(page)
  return [
    ratio(
      'Home with 10,000 recordings, beside one with ten',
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
  return page.evaluate(async () => {
    await new Promise((resolve) => requestIdleCallback(resolve))
    const start = performance.now()
    document.querySelector<HTMLElement>('[data-nav=home]')?.click()
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector('[data-home-face=working]'))
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - start
  })
}

async function reload(page: Page): Promise<number> {
  await page.reload()
  await page.locator('[data-home-face=working]').waitFor()
  const ms = await page.evaluate(() => performance.now())
  // The whole list is read and written after that, which must not slow the other start.
  await page.waitForTimeout(3 * SECOND)
  return ms
}

function ratio(name: string, { ours, baseline, ratio }: Awaited<ReturnType<typeof compare>>): Figure {
  const detail = `${ours.toFixed(0)} ms against ${baseline.toFixed(0)} ms`
  return { name, value: ratio, unit: '×', atMost: 1.2, detail }
}
