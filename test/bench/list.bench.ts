import type { Page } from 'playwright-core'
import { type Figure, median, percentile } from './figures'
import { withLibraryOf } from './signed-in-library'

const RECORDINGS = 10_000
const FRAMES = 600
/** A brisk flick of the wheel: 7,000 pixels a second. */
const PIXELS_A_FRAME = 120

export default () => withLibraryOf(RECORDINGS, measure)

async function measure(page: Page): Promise<Figure[]> {
  await page.locator('[data-nav=all]').click()
  await page.getByText('10,000 recordings', { exact: true }).waitFor({ timeout: 60_000 })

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

/** Scrolls down from the top, one step for each frame, and returns how long each frame took. */
function scroll(page: Page, step: number): Promise<number[]> {
  return page.locator('[data-recording-list]').evaluate(
    async (list, { step, frames }) => {
      const times: number[] = []
      let last = await new Promise(requestAnimationFrame)
      for (let frame = 0; frame < frames; frame++) {
        list.scrollTop = frame * step
        const now = await new Promise(requestAnimationFrame)
        times.push(now - last)
        last = now
      }
      return times
    },
    { step, frames: FRAMES },
  )
}

async function memoryOf(page: Page): Promise<{ bytes: number; nodes: number }> {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  const { nodes } = await session.send('Memory.getDOMCounters')
  await session.detach()
  return { bytes: usedSize, nodes }
}
