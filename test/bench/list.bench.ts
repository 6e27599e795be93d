/*
 * Times what a person does with a list of 10,000 recordings: opening it, scrolling, searching,
 * filtering, and filing, saving or trashing many at once. One page serves all the measurements in
 * turn, so each has to leave the list usable for the next. Those that concern drawing run inside
 * the page, where no round trip to the driver blurs them. The bulk actions are timed from outside,
 * by what the page shows when it has finished. Each group hands back figures with a name, a unit
 * and mostly a bound.
 */
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import type { TestAccount, TestCloud } from '@test/fixtures/cloud/test-cloud'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import type { RunningApp } from '@test/journeys/support/running-app'
import type { Page } from 'playwright-core'
import { compare, type Figure, median, percentile, time } from './figures'
import { timeScrolling } from './page-use'
import { withLibraryOf } from './signed-in-library'

/**
 * Includes the 1,100 that `addWatched` seeds, so the library itself is asked for 8,800 - 100 -
 * 1,000 = 7,700.
 */
const IN_ACCOUNT = 8800
/** To be filed, saved or moved to the trash in one go. */
const FEW = 100
const MANY = 1000
const COLLECTION = 'Coast'
/**
 * 100 + 1,000 + 100 = 1,200 names, which with the 8,800 in the account make 10,000. `measure`
 * waits for both numbers in the page's text, so a change here must be made there too.
 */
const ONLY_HERE = [...Array(FEW).fill('Heron'), ...Array(MANY).fill('Kingfisher'), ...Array(100).fill('Magpie')]

const VISITS = 7
const TYPED = 'recording 12'
/**
 * `Any` comes last, so that each later round starts from the unfiltered list again.
 */
const FILTERS = ['Only on this computer', 'In the cloud', 'Any']
const FILTER_ROUNDS = 7
const FRAMES = 600
const LONG = { timeout: 300_000 }
/** A brisk flick of the wheel: 7,000 pixels a second. */
const PIXELS_A_FRAME = 120

export default () =>
  withLibraryOf(IN_ACCOUNT - FEW - MANY, measure, { seed: addWatched, onlyHere: ONLY_HERE, controlled: true })

function addWatched(cloud: TestCloud, account: TestAccount): void {
  // Each group has a name of its own, so that a search for it finds exactly the 100 or the 1,000
  // to act on.
  const names = [...Array(FEW).fill('Osprey'), ...Array(MANY).fill('Plover')]
  seedTranscripts(
    cloud,
    account,
    names.map((name) => ({ name })),
  )
  seedCollection(cloud, account, COLLECTION)
}

async function measure(page: Page, app: RunningApp): Promise<Figure[]> {
  await page.locator('[data-nav=all]').click()
  const count = page.locator('#page').getByText('8,800 recordings, plus 1,200 only on this computer', { exact: true })
  // Until both counts are right, the library is still arriving, and its work would fall into the
  // first figures.
  await count.waitFor({ timeout: 60_000 })
  await loadPageModules(page)
  // The order matters: the awaits run one after another, and the bulk actions come last because
  // they change the library, moving 1,100 recordings to the trash.
  return [
    await measureFirstRows(page),
    ...(await measureScrolling(page)),
    ...(await measureNarrowing(page)),
    ...(await measureBulk(page, app)),
  ]
}

/** From the click in the sidebar. It also takes Home away and draws the page around the list, which a bare list does not. */
async function measureFirstRows(page: Page): Promise<Figure> {
  const visit = async () => {
    await page.locator('[data-nav=home]').click()
    await page.locator('[data-recording-list]').waitFor({ state: 'detached' })
    return page.evaluate(async () => {
      // Lets the work left over from showing Home finish before the clock starts.
      await new Promise((resolve) => requestIdleCallback(resolve))
      const start = performance.now()
      document.querySelector<HTMLElement>('[data-nav=all]')?.click()
      do await new Promise(requestAnimationFrame)
      while (!document.querySelector('[data-recording-list] [data-row-title]'))
      // A frame callback runs before its frame is painted. The timer adds a turn of the event
      // loop, so that the work of that frame counts as well.
      await new Promise((resolve) => setTimeout(resolve))
      return performance.now() - start
    })
  }
  // Not counted: the first visit pays for what is loaded or compiled only once.
  await visit()
  // Only our own median is held to the bound. The bare list takes turns with it merely to give the
  // detail something to compare with.
  const { ours, baseline } = await compare(VISITS, visit, () => page.evaluate(() => pageModules.timeBareLibraryList()))
  return {
    name: 'the first rows of 10,000 recordings',
    value: ours,
    unit: 'ms',
    atMost: 100,
    detail: `as for any page; a bare virtual list takes ${baseline.toFixed(0)} ms`,
  }
}

/** Until the list has its new length on screen. */
async function measureNarrowing(page: Page): Promise<Figure[]> {
  const letters: number[] = []
  // Sets the field to `r`, `re`, `rec` and so on up to the full text, twelve steps in all, each
  // starting from the list that the previous one left.
  for (let length = 1; length <= TYPED.length; length++) letters.push(await timeText(page, TYPED.slice(0, length)))
  // Empties the search, so that the filters work on the whole list.
  await timeText(page, '')
  const clicks: number[][] = []
  for (let round = 0; round < FILTER_ROUNDS; round++) {
    const ms: number[] = []
    for (const choice of FILTERS) ms.push(await timeFilter(page, choice))
    clicks.push(ms)
  }
  // `clicks` holds a row for each round and a column for each filter. This takes the median down
  // each column, the fourth of seven sorted values, so a single slow round does not decide the
  // figure.
  const filters = FILTERS.map((_, index) => median(clicks.map((round) => round[index] ?? Number.NaN)))
  return [
    { name: 'a letter in the search field, the slowest', value: Math.max(...letters), unit: 'ms', atMost: 100 },
    {
      // Nearly half of it closes the menu: the browser then works out the style of the whole page twice.
      name: 'a filter, the slowest',
      value: Math.max(...filters),
      unit: 'ms',
      atMost: 100,
      detail: `medians; the very first took ${clicks[0]?.[0]?.toFixed(0)} ms`,
    },
  ]
}

async function timeFilter(page: Page, choice: string): Promise<number> {
  await page.locator('[data-filter=Kept]').click()
  const item = page.getByRole('menuitemradio', { name: choice, exact: true })
  const ms = await item.evaluate(timeUntilNarrowed, null)
  // The next call clicks the same filter button, which must find the menu closed.
  await item.waitFor({ state: 'detached' })
  return ms
}

function timeText(page: Page, text: string): Promise<number> {
  return page.getByRole('searchbox').evaluate(timeUntilNarrowed, text)
}

/** Types the text into a field, or clicks. Runs in the page. A list that stays as long as it was counts once it is idle. */
async function timeUntilNarrowed(control: Element, text: string | null): Promise<number> {
  // The height set on the `ul` stands for the number of rows, as counting the drawn rows would not
  // do in a virtual list.
  const length = () => document.querySelector<HTMLElement>('[data-recording-list] ul')?.style.height
  await new Promise((resolve) => requestIdleCallback(resolve))
  const before = length()
  const start = performance.now()
  if (text === null) (control as HTMLElement).click()
  else {
    // Calls the prototype's own setter, because a library such as React puts its own `value` on
    // the element to track changes and would then ignore the event as no change. Setting a value
    // by script fires no event, hence the one below.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(control, text)
    control.dispatchEvent(new Event('input', { bubbles: true }))
  }
  let isIdle = false
  // Ends the wait when the new text or choice leaves the height as it was. Without it, the loop
  // would never finish in that case.
  requestIdleCallback(() => {
    isIdle = true
  })
  do await new Promise(requestAnimationFrame)
  while (length() === before && !isIdle)
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - start
}

/** Ten times as many may take ten times as long, and the page goes on answering. */
async function measureBulk(page: Page, app: RunningApp): Promise<Figure[]> {
  // The searches for the names seeded above. Filing and saving use recordings in the account,
  // while the trash takes those that are only on this computer.
  const inAccount = { few: 'osprey', many: 'plover' }
  const here = { few: 'heron', many: 'kingfisher' }
  const actions = [
    { name: 'filed', ...inAccount, run: () => file(page) },
    { name: 'saved in a file', ...inAccount, run: () => download(page, app) },
    { name: 'moved to the trash', ...here, run: (count: number) => moveToTrash(page, count) },
  ]
  await page.evaluate(() => {
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longestTask = Math.max(longestTask, duration)
    }).observe({ type: 'longtask' })
  })
  const figures: Figure[] = []
  for (const { name, few, many, run } of actions) {
    await tickAll(page, few, FEW)
    // Time for each recording, so that both sizes compare directly: 300 ms for 100 is 3 ms, 3,300
    // ms for 1,000 is 3.3 ms, and the ratio of 1.1 stays within the bound.
    const fewMs = (await run(FEW)) / FEW
    await tickAll(page, many, MANY)
    // Reset after the ticking, so that the value belongs to the large run. Browsers report only
    // tasks of more than 50 ms here, so 0 means that none was that long.
    await page.evaluate(() => Object.assign(globalThis, { longestTask: 0 }))
    const manyMs = (await run(MANY)) / MANY
    figures.push(
      {
        name: `a recording of 1,000 that are ${name}, beside one of 100`,
        value: manyMs / fewMs,
        unit: '×',
        atMost: 1.2,
        detail: `${manyMs.toFixed(1)} ms and ${fewMs.toFixed(1)} ms`,
      },
      {
        name: 'the longest that the page stood still meanwhile',
        value: await page.evaluate(() => longestTask),
        unit: 'ms',
      },
    )
  }
  return figures
}

/**
 * Selects exactly the recordings that a search for the name finds. Both waits carry the expected
 * count, written as `1,000`: the first keeps the checkbox from ticking rows of the previous
 * search, the second keeps the action from starting on a partial selection.
 */
async function tickAll(page: Page, name: string, count: number): Promise<void> {
  const clear = page.getByRole('button', { name: 'Clear the selection' })
  if (await clear.isVisible()) await clear.click()
  await page.evaluate((name) => {
    location.hash = `#/transcripts?layout=table&q=${name}`
  }, name)
  // The `^` keeps `100 of` from matching inside a longer number such as `1,100 of`.
  await page
    .locator('#page')
    .getByText(new RegExp(`^${count.toLocaleString('en')} of `))
    .waitFor()
  await page.getByRole('checkbox', { name: 'Select all recordings' }).click()
  await page
    .getByText(`${count.toLocaleString('en')} selected`)
    .first()
    .waitFor()
}

/**
 * The dialog is opened before the clock starts and closed after it stops, so only the filing
 * counts. It is done when the collection's button shows as pressed.
 */
async function file(page: Page): Promise<number> {
  await page.getByRole('button', { name: 'Add to collection', exact: true }).last().click()
  const collection = page.getByRole('dialog').getByRole('button', { name: COLLECTION })
  const ms = await time(async () => {
    await collection.click()
    await collection.and(page.locator('[aria-pressed=true]')).waitFor(LONG)
  })
  await page.keyboard.press('Escape')
  return ms
}

/** Without the time in which the person picks a file. */
async function download(page: Page, app: RunningApp): Promise<number> {
  const collecting = page.getByText('Collecting the transcripts')
  const saved = page.getByText(/^Saved [\d,]+ transcripts/)
  const collectingMs = await time(async () => {
    await page.getByRole('button', { name: 'Download', exact: true }).click()
    // The message has to be seen first, since waiting for its absence would succeed at once if it
    // had not appeared yet.
    await collecting.waitFor()
    await collecting.waitFor({ state: 'detached', ...LONG })
  })
  const dialog = await app.findPage((url) => url.includes('picker'))
  // The time in the name keeps the second download from meeting the file of the first.
  await dialog.getByRole('textbox').last().fill(`${Date.now()}.zip`)
  const savingMs = await time(async () => {
    const click = dialog.getByRole('button', { name: 'Save', exact: true }).click()
    // The picker may close while the click is still being reported, which makes the click fail.
    // That error is dropped, as the message about the saved file is what proves success.
    await Promise.all([saved.waitFor(LONG), click.catch(() => {})])
  })
  // Otherwise the next download could take this message for its own.
  await saved.waitFor({ state: 'detached' })
  return collectingMs + savingMs
}

async function moveToTrash(page: Page, count: number): Promise<number> {
  await page.getByRole('button', { name: 'Move to trash' }).click()
  return time(async () => {
    await page.getByRole('alertdialog').getByRole('button', { name: 'Move to trash' }).click()
    await page.getByText(`${count.toLocaleString('en')} recordings are in Trash`).waitFor(LONG)
  })
}

declare global {
  /** In the page, in milliseconds. */
  var longestTask: number
}

async function measureScrolling(page: Page): Promise<Figure[]> {
  // The step that covers the whole height in 600 frames: a list 480,000 pixels high gives 800 a
  // frame.
  const jump = await page
    .locator('[data-recording-list]')
    .evaluate((list, frames) => list.scrollHeight / frames, FRAMES)
  // A first full pass before the first reading, so that what the list keeps after being seen once
  // is in both readings and only further growth shows.
  await scroll(page, jump)
  const before = await memoryOf(page)
  // A step of 0 gives the frame time of the display at rest, by which the scrolling frames are
  // divided. The bounds thus hold at any refresh rate.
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
  // Without a collection first, garbage that happens to be waiting would count as growth.
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  const { nodes } = await session.send('Memory.getDOMCounters')
  await session.detach()
  return { bytes: usedSize, nodes }
}
