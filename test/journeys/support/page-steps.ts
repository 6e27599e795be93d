import type { Seconds } from '@shared/time/durations'
import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'

export async function expectAt(page: Page, address: string, title?: string | RegExp): Promise<void> {
  await expect.poll(() => page.evaluate(() => location.hash.slice(1) || '/')).toBe(address)
  if (title) await page.getByRole('heading', { level: 1, name: title }).waitFor()
}

/** The calendar is headed by the week that it shows. */
export const WEEK_TITLE = /\d{4}$/

export function expectFocused(page: Page) {
  return expect.poll(() =>
    page.evaluate(() => {
      const element = document.activeElement
      if (element === document.body) return 'nothing'
      const label = element instanceof HTMLInputElement ? element.labels?.[0] : null
      return element?.ariaLabel ?? (label ?? element)?.textContent
    }),
  )
}

export function expectSelectedTab(page: Page) {
  return expect.poll(() => page.getByRole('tab', { selected: true }).textContent())
}

/** What the clock of a screen recording shows. */
export async function readClock(page: Page): Promise<Seconds> {
  const [minutes = 0, seconds = 0] = ((await page.getByRole('timer').textContent()) ?? '').split(':').map(Number)
  return 60 * minutes + seconds
}

/** At least: a busy computer does not draw every second. */
export function untilClockShows(page: Page, seconds: Seconds): Promise<void> {
  return expect.poll(() => readClock(page)).toBeGreaterThanOrEqual(seconds)
}

/** Fails the running test when the page throws or logs an error, other than the expected ones. */
export function failOnPageErrors(page: Page, expected?: RegExp): void {
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  page.on('console', (line) => line.type() === 'error' && errors.push(`${line.text()} ${line.location().url}`))
  onTestFinished(() => expect(errors.filter((error) => !expected?.test(error))).toEqual([]))
}

/** Drops files on the window as a file manager does: the browser knows their paths. */
export async function dropFiles(page: Page, ...files: string[]): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const drag = { x: 400, y: 300, data: { items: [], files, dragOperationsMask: 1 } }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, ...drag })
  }
  await session.detach()
}
