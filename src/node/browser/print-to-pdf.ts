/*
 * Turns an HTML string into the bytes of a PDF by driving a headless browser made for that one
 * job. The document is never written to disk: the page navigates to a made-up address, and the
 * paused request is answered with the HTML. One time limit spans the start, the loading and the
 * printing. Whatever the outcome, the browser is ended and its profile folder removed.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { AppError } from '@shared/errors'
import { MINUTE } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import { BrowserProcess, type BrowserProgram } from './browser-process'
import type { DevToolsSession } from './devtools'
import { QUIET_SWITCHES } from './switches'

export interface PdfOptions {
  pageSize: 'A4' | 'Letter'
  /** In inches. */
  margins: { top: number; right: number; bottom: number; left: number }
  headerTemplate?: string
  footerTemplate?: string
  printBackground?: boolean
  tagged?: boolean
  timeoutMs?: number
}

/**
 * The `.invalid` ending is reserved and belongs to no real site; the address only gives the
 * request something to ask for.
 */
const DOCUMENT_URL = 'https://document.invalid/'
/**
 * `sandbox` without further words also turns scripts off. Styles must be inline, and images and
 * fonts must be embedded as `data:` addresses.
 */
const DOCUMENT_POLICY = "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:"
const PAPER_INCHES = { A4: [8.27, 11.69], Letter: [8.5, 11] }

/**
 * Prints in a headless browser of its own, which has no network and none of our storage. No window flashes, and a
 * document that exhausts it harms no recording.
 */
export async function printToPdf(program: BrowserProgram, html: string, options: PdfOptions): Promise<Uint8Array> {
  const profile = await mkdtemp(join(tmpdir(), 'quorvel-print-'))
  // The resolver rule makes every host name unknown to this browser.
  const switches = [...QUIET_SWITCHES, '--headless=new', '--disable-gpu', '--host-resolver-rules=MAP * ~NOTFOUND']
  const browser = new BrowserProcess(program, profile, switches)
  try {
    const printing = loadDocument(browser, html).then((page) => print(page, options))
    // Awaiting `printing` again yields its bytes or throws its own error; only a print that has
    // not settled becomes `TIMEOUT`.
    if (await settlesWithin(printing, options.timeoutMs ?? MINUTE)) return await printing
    throw new AppError('TIMEOUT', 'Printing the document timed out')
  } finally {
    // Waits for the exit before deleting, since a living browser could still write into the
    // folder. A failed deletion is swallowed so that it cannot replace the result or the first
    // error.
    await browser.kill()
    await rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
  }
}

async function loadDocument(browser: BrowserProcess, html: string): Promise<DevToolsSession> {
  await browser.whenReady()
  // Listens before the target is created, because the event may arrive ahead of the command's
  // reply.
  const attached = new Promise<DevToolsSession>((resolve) => browser.devtools.once('attached', resolve))
  await browser.devtools.send('Target.createTarget', { url: 'about:blank' })
  const page = await attached

  // The first request is the document itself and gets the HTML. Every later one, such as for a
  // linked image, is aborted.
  let isDelivered = false
  page.on('Fetch.requestPaused', ({ requestId }) => {
    if (isDelivered) return page.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    isDelivered = true
    const responseHeaders = [
      { name: 'content-type', value: 'text/html; charset=utf-8' },
      { name: 'content-security-policy', value: DOCUMENT_POLICY },
    ]
    const body = Buffer.from(html).toString('base64')
    page.post('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders, body })
  })
  // The blank page may fire a load event of its own, so the load counts only after the frame has
  // moved to the document's address.
  const loaded = new Promise<void>((resolve) => {
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.url === DOCUMENT_URL) page.once('Page.loadEventFired', () => resolve())
    })
  })
  page.post('Page.enable')
  page.post('Fetch.enable')
  // The new page is paused until now. The commands above were written first, so interception is
  // requested before the page can go anywhere.
  await page.send('Runtime.runIfWaitingForDebugger')
  await page.send('Page.navigate', { url: DOCUMENT_URL })
  await loaded
  return page
}

async function print(page: DevToolsSession, options: PdfOptions): Promise<Uint8Array> {
  const { pageSize, margins, headerTemplate, footerTemplate } = options
  // The widths and heights are in inches, as are the margins: `Letter` gives 8.5 by 11.
  const [paperWidth, paperHeight] = PAPER_INCHES[pageSize]
  // One template is enough to switch on both header and footer, which is why the other needs its
  // blank stand-by.
  const { data } = await page.send<{ data: string }>('Page.printToPDF', {
    paperWidth,
    paperHeight,
    marginTop: margins.top,
    marginRight: margins.right,
    marginBottom: margins.bottom,
    marginLeft: margins.left,
    displayHeaderFooter: Boolean(headerTemplate || footerTemplate),
    // An empty template would bring the browser's own date and address.
    headerTemplate: headerTemplate || '<span></span>',
    footerTemplate: footerTemplate || '<span></span>',
    printBackground: options.printBackground,
    generateTaggedPDF: options.tagged ?? false,
  })
  // The protocol carries the PDF as base64 text inside JSON, so it is decoded here.
  return Buffer.from(data, 'base64')
}
