import { loadPageModules } from '@test/journeys/support/load-page-modules'
import type { Page } from 'playwright-core'
import { compare, type Figure, median, percentile, time } from './figures'
import { timeScrolling } from './page-use'
import { withLibraryOf } from './signed-in-library'

const IN_ACCOUNT = 8800
/** To be moved to the trash in one go. */
const FEW = 100
const MANY = 1000
const ONLY_HERE = [...Array(FEW).fill('Heron'), ...Array(MANY).fill('Kingfisher'), ...Array(100).fill('Magpie')]

const VISITS = 7
const TYPED = 'recording 12'
const FRAMES = 600
/** A brisk flick of the wheel: 7,000 pixels a second. */
const PIXELS_A_FRAME = 120

export default () => withLibraryOf(IN_ACCOUNT, measure, { onlyHere: ONLY_HERE, controlled: true })

async function measure(page: Page): Promise<Figure[]> {
  await page.locator('[data-nav=all]').click()
  const count = page.locator('#page').getByText('8,800 recordings, plus 1,200 only on this computer', { exact: true })
  await count.waitFor({ timeout: 60_000 })
  await loadPageModules(page)
  return [
    await measureFirstRows(page),
    ...(await measureScrolling(page)),
    ...(await measureNarrowing(page)),
    ...(await measureTrash(page)),
  ]
}

/** From the click in the sidebar, beside the same list with nothing around it. */
async function measureFirstRows(page: Page): Promise<Figure> {
  const visit = async () => {
    await page.locator('[data-nav=home]').click()
    await page.locator('[data-recording-list]').waitFor({ state: 'detached' })
    return page.evaluate(async () => {
      await new Promise((resolve) => requestIdleCallback(resolve))
      const start = performance.now()
      document.querySelector<HTMLElement>('[data-nav=all]')?.click()
      do await new Promise(requestAnimationFrame)
      while (!document.querySelector('[data-recording-list] [data-row-title]'))
      await new Promise((resolve) => setTimeout(resolve))
      return performance.now() - start
    })
  }
  await visit()
  const { ratio, ours, baseline } = await compare(VISITS, visit, () =>
    page.evaluate(() => pageModules.timeBareLibraryList()),
  )
  return {
    name: 'the first rows of 10,000 recordings, beside a bare virtual list',
    value: ratio,
    unit: '×',
    atMost: 1.2,
    detail: `${ours.toFixed(0)} ms and ${baseline.toFixed(0)} ms`,
  }
}

/** Until the list has its new length on screen. */
async function measureNarrowing(page: Page): Promise<Figure[]> {
  const letters: number[] = []
  for (let length = 1; length <= TYPED.length; length++) letters.push(await timeText(page, TYPED.slice(0, length)))
  await timeText(page, '')
  const filters: number[] = []
  for (const choice of ['Only on this computer', 'In the cloud', 'Any']) {
    await page.locator('[data-filter=Kept]').click()
    const item = page.getByRole('menuitemradio', { name: choice, exact: true })
    filters.push(await item.evaluate(timeUntilNarrowed, null))
    await item.waitFor({ state: 'detached' })
  }
  return [
    { name: 'a letter in the search field, the slowest', value: Math.max(...letters), unit: 'ms', atMost: 100 },
    { name: 'a filter, the slowest', value: Math.max(...filters), unit: 'ms', atMost: 100 },
  ]
}

function timeText(page: Page, text: string): Promise<number> {
  return page.getByRole('searchbox').evaluate(timeUntilNarrowed, text)
}

/** Types the text into a field, or clicks. Runs in the page. A list that stays as long as it was counts once it is idle. */
async function timeUntilNarrowed(control: Element, text: string | null): Promise<number> {
  const length = () => document.querySelector<HTMLElement>('[data-recording-list] ul')?.style.height
  await new Promise((resolve) => requestIdleCallback(resolve))
  const before = length()
  const start = performance.now()
  if (text === null) (control as HTMLElement).click()
  else {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(control, text)
    control.dispatchEvent(new Event('input', { bubbles: true }))
  }
  let isIdle = false
  requestIdleCallback(() => {
    isIdle = true
  })
  do await new Promise(requestAnimationFrame)
  while (length() === before && !isIdle)
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - start
}

/** Ten times as many may take ten times as long, and the page goes on answering. */
async function measureTrash(page: Page): Promise<Figure[]> {
  const few = await timeTrash(page, 'heron', FEW)
  await page.evaluate(() => {
    Object.assign(globalThis, { longestTask: 0 })
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longestTask = Math.max(longestTask, duration)
    }).observe({ type: 'longtask' })
  })
  const many = await timeTrash(page, 'kingfisher', MANY)
  return [
    {
      name: 'a recording of 1,000 on its way to the trash, beside one of 100',
      value: many / MANY / (few / FEW),
      unit: '×',
      atMost: 1.2,
      detail: `${(many / MANY).toFixed(1)} ms and ${(few / FEW).toFixed(1)} ms`,
    },
    {
      name: 'the longest that the page stood still meanwhile',
      value: await page.evaluate(() => longestTask),
      unit: 'ms',
    },
  ]
}

async function timeTrash(page: Page, name: string, count: number): Promise<number> {
  await page.evaluate((name) => {
    location.hash = `#/transcripts?layout=table&q=${name}`
  }, name)
  await page
    .locator('#page')
    .getByText(new RegExp(`^${count.toLocaleString('en')} of `))
    .waitFor()
  await page.getByRole('checkbox', { name: 'Select all recordings' }).click()
  await page.getByRole('button', { name: 'Move to trash' }).click()
  return time(async () => {
    await page.getByRole('alertdialog').getByRole('button', { name: 'Move to trash' }).click()
    await page.getByText(`${count.toLocaleString('en')} recordings are in Trash`).waitFor({ timeout: 300_000 })
  })
}

declare global {
  /** In the page, in milliseconds. */
  var longestTask: number
}

async function measureScrolling(page: Page): Promise<Figure[]> {
  const jump = await page
    .locator('[data-recording-list]')
    .evaluate((list, frames) => list.scrollHeight / frames, FRAMES)
  await scroll(page, jump)
  const before = await memoryOf(page)
  const display = median(await scroll(page, 0))
  const frames = await scroll(page, PIXELS_A_FRAME)
  await scroll(page, jump)
  const after = await memoryOf(page)

  const detail = `a frame at rest takes ${display.toFixed(1)} ms`
  return [
    {
      name: 'a frame while 10,000 recordings scroll, median',
      value: median(frames) / display,
      unit: '×',
      atMost: 1.05,
      detail,
    },
    {
      name: 'a frame while 10,000 recordings scroll, 19 of 20',
      value: percentile(frames, 0.95) / display,
      unit: '×',
      atMost: 1.2,
    },
    {
      name: 'memory after another pass through the whole list',
      value: after.bytes / before.bytes,
      unit: '×',
      atMost: 1.05,
      detail: `${(after.bytes / 2 ** 20).toFixed(0)} MB`,
    },
    {
      name: 'elements after another pass through the whole list',
      value: after.nodes / before.nodes,
      unit: '×',
      atMost: 1.1,
      detail: `${after.nodes} nodes`,
    },
  ]
}

function scroll(page: Page, step: number): Promise<number[]> {
  return timeScrolling(page.locator('[data-recording-list]'), step, FRAMES)
}

async function memoryOf(page: Page): Promise<{ bytes: number; nodes: number }> {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  const { nodes } = await session.send('Memory.getDOMCounters')
  await session.detach()
  return { bytes: usedSize, nodes }
}
