import { printToPdf } from '@node/browser/print-to-pdf'
import { deferred } from '@shared/deferred'
import { expect, test, vi } from 'vitest'
import type { PdfOptions } from './api'
import { createShell } from './create-shell'

vi.mock('@node/browser/print-to-pdf')
vi.mock('./browser-supervisor', async (importOriginal) => {
  const { BrowserSupervisor } = await importOriginal<typeof import('./browser-supervisor')>()
  return {
    BrowserSupervisor: class extends BrowserSupervisor {
      override program = { path: 'browser', environment: {} }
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
