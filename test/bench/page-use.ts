/** What a page takes of the computer. */
import { SECOND } from '@shared/time/durations'
import type { CDPSession, Locator, Page } from 'playwright-core'

export async function inspectPage(page: Page): Promise<CDPSession> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Performance.enable')
  return devTools
}

/** After a garbage collection, with the buffers that its arrays hold. */
export async function readHeapBytes(devTools: CDPSession): Promise<number> {
  await devTools.send('HeapProfiler.collectGarbage')
  const { usedSize, backingStorageSize } = await devTools.send('Runtime.getHeapUsage')
  return usedSize + backingStorageSize
}

/** How long the page's thread has computed, in milliseconds. */
export async function readThreadTime(devTools: CDPSession): Promise<number> {
  const { metrics } = await devTools.send('Performance.getMetrics')
  return (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? Number.NaN) * SECOND
}

/** Scrolls from the top and back at each end, by that many pixels for each frame. Returns how long each frame took. */
export function timeScrolling(scroller: Locator, step: number, frames: number): Promise<number[]> {
  return scroller.evaluate(
    async (scroller, { step, frames }) => {
      const range = Math.max(1, scroller.scrollHeight - scroller.clientHeight)
      const times: number[] = []
      let last = await new Promise(requestAnimationFrame)
      for (let frame = 0; frame < frames; frame++) {
        const way = (frame * step) % (2 * range)
        scroller.scrollTop = Math.min(way, 2 * range - way)
        const now = await new Promise(requestAnimationFrame)
        times.push(now - last)
        last = now
      }
      return times
    },
    { step, frames },
  )
}
