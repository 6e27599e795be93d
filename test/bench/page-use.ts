/** What a page takes of the computer. */
import { SECOND } from '@shared/time/durations'
import type { CDPSession, Page } from 'playwright-core'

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
