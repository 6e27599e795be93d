import { printToPdf } from '@node/browser/print-to-pdf'
import { deferred } from '@shared/deferred'
import { expect, test, vi } from 'vitest'
import type { PdfOptions } from './api'
import type { BrowserSupervisor } from './browser-supervisor'
import { createShell } from './create-shell'

const supervisors: BrowserSupervisor[] = []

vi.mock('@node/browser/print-to-pdf')
vi.mock('./browser-supervisor', async (importOriginal) => {
  const { BrowserSupervisor } = await importOriginal<typeof import('./browser-supervisor')>()
  return {
    BrowserSupervisor: class extends BrowserSupervisor {
      override program = { path: 'browser', environment: {} }
      constructor(...args: ConstructorParameters<typeof BrowserSupervisor>) {
        super(...args)
        supervisors.push(this)
      }
    },
  }
})

test('documents print one at a time, and a failure does not stop the next', async () => {
  const { pages } = createShell({ name: 'Test', version: '1.0.0', isPackaged: false, applicationFolder: '.' })
  const first = deferred<void>()
  vi.mocked(printToPdf)
    .mockImplementationOnce(() => first.promise.then(() => Promise.reject(new Error('timed out'))))
    .mockResolvedValue(Uint8Array.of(1))

  const results = Promise.allSettled(['a', 'b'].map((html) => pages.printToPdf(html, {} as PdfOptions)))
  await expect.poll(() => printToPdf).toHaveBeenCalled()
  expect(printToPdf).toHaveBeenCalledOnce()
  first.resolve()
  expect((await results).map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
})

test('a browser that cannot be started again is explained before the application ends', async () => {
  const { exitCode } = process
  const exit = vi.fn()
  const facts = { name: 'Test', version: '1.0.0', isPackaged: false, applicationFolder: '.', environment: {} }
  const { notifications } = createShell({ ...facts, exit })
  const shown = deferred<void>()
  const show = vi.spyOn(notifications, 'show').mockReturnValue(shown.promise)
  supervisors.at(-1)?.emit('lost')
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect([show.mock.calls.length, exit.mock.calls.length]).toEqual([1, 0])
  shown.resolve()
  await expect.poll(() => exit).toHaveBeenCalled()
  process.exitCode = exitCode
})
