/** Saving four hours of speech as a document, beside the bare library or browser that writes it. */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { findBrowser } from '@node/browser/find-browser'
import { profileSwitches } from '@node/browser/switches'
import type { TranscriptContentForExport } from '@shared/export/content'
import { buildLocalExportDocument } from '@shared/export/document'
import { buildPdfPage } from '@shared/export/pdf-page'
import type { TimedTurn } from '@shared/export/turns'
import { runBare } from '@test/fixtures/bare-engines'
import { removeFolder } from '@test/fixtures/remove-folder'
import { loadPageModules } from '@test/journeys/support/load-page-modules'
import type { Page } from 'playwright-core'
import { compare, type Figure, median, time } from './figures'
import { LONG_ID, withLongReader } from './long-reader'
import { inspectPage, readThreadTime } from './page-use'

const ROUNDS = 5

/**
 * The order of the steps is part of the measurement. Scripts are counted before the first Word
 * export and again after the last, which shows that the writer is loaded on demand.
 */
export default function (): Promise<Figure[]> {
  return withLongReader({ controlled: true }, async (page) => {
    await loadPageModules(page)
    const loadedBefore = await countWriterScripts(page)
    // The content stays in a global of the page, so that an export does not have to send it there
    // again. It is also returned, because both yardsticks are built from the same content.
    const content = await page.evaluate(async (id) => {
      const detail = await pageModules.fetchTranscriptDetail(`local:${id}`)
      globalThis.longContent = pageModules.buildExportContentFromDetail(detail, 'Long day')
      return longContent
    }, LONG_ID)
    const devTools = await inspectPage(page)
    const computing: number[] = []
    // The clock runs inside the page, which leaves out the way there and back. Thread time is read
    // around the Word exports only, and shows what they cost the page itself, apart from the time
    // spent waiting for others.
    const exportAs = async (format: 'docx' | 'pdf') => {
      const before = await readThreadTime(devTools)
      const took = await page.evaluate(async (format) => {
        const start = performance.now()
        await pageModules.buildLocalExportFile(longContent, format)
        return performance.now() - start
      }, format)
      if (format === 'docx') computing.push((await readThreadTime(devTools)) - before)
      return took
    }
    // The yardstick is prepared before `compare` is called, so reading the library and building
    // the worker's program are not timed.
    const word = await compare(ROUNDS, () => exportAs('docx'), await prepareBareDocx(page, content))
    const loadedAfter = await countWriterScripts(page)
    const pdf = await compare(ROUNDS, () => exportAs('pdf'), prepareBarePrint(content))
    return [
      { name: 'a Word file of 45,000 words, beside the bare library', ...describe(word) },
      // More than the longest time that a click has to wait, and the same on a busy computer.
      { name: 'the page’s own computing for it', value: median(computing), unit: 'ms', atMost: 100 },
      { name: 'a PDF of 45,000 words, beside the bare browser', ...describe(pdf) },
      { name: 'scripts loaded for Word files before the first one', value: loadedBefore, unit: '', atMost: 0 },
      { name: 'and for those that followed', value: loadedAfter, unit: '', atLeast: 1 },
    ]
  })
}

function describe({ ours, baseline, ratio }: Awaited<ReturnType<typeof compare>>): Omit<Figure, 'name'> {
  return { value: ratio, unit: '×', atMost: 1.3, detail: `${ours.toFixed(0)} ms and ${baseline.toFixed(0)} ms` }
}

function countWriterScripts(page: Page): Promise<number> {
  return page.evaluate(() => {
    // The bare worker starts from a blob, whose address does not contain `docx`, so it does not
    // add to this count.
    const names = performance.getEntriesByType('resource').map(({ name }) => name)
    return names.filter((name) => name.includes('docx')).length
  })
}

/** The same paragraphs by the library alone, in a worker of the same page. */
async function prepareBareDocx(page: Page, content: TranscriptContentForExport): Promise<() => Promise<number>> {
  // This build puts the library into a global `docx`, which the worker's program below hands to
  // `writeBare`.
  const library = readFileSync(
    join(process.env.QUORVEL_PROJECT_DIR ?? '', 'node_modules/docx/dist/index.iife.js'),
    'utf8',
  )
  const turns = buildLocalExportDocument(content).sections.flatMap((section) =>
    'turns' in section ? section.turns : [],
  )
  // `writeBare` goes in as its source text. It can therefore use only its parameters and the
  // worker's globals, and a reference to anything else in this module would fail there.
  const program = `${library}; onmessage = async ({ data }) => postMessage(await (${writeBare})(docx, data))`
  const url = await page.evaluate((text) => URL.createObjectURL(new Blob([text])), program)
  return () =>
    page.evaluate(
      async ({ url, turns }) => {
        // Each round starts a new worker, so loading the library counts every time, as does
        // passing the turns in and the file out.
        const start = performance.now()
        const worker = new Worker(url)
        await new Promise((resolve, reject) => {
          worker.onmessage = resolve
          worker.onerror = reject
          worker.postMessage(turns)
        })
        worker.terminate()
        return performance.now() - start
      },
      { url, turns },
    )
}

/** Runs in the worker. */
async function writeBare(docx: typeof import('docx'), turns: TimedTurn[]): Promise<string> {
  const { Document, Packer, Paragraph, Tab, TabStopType, TextRun } = docx
  // Positions are in twentieths of a point, so 840 is 42 points. The hanging indent puts the clock
  // at 840 - 840 = 0, the tab takes the name to 840, and the text below starts there too.
  // `keepNext` holds the name and its text together on one page.
  const indent = { start: 840, hanging: 840 }
  const tabStops = [{ type: TabStopType.LEFT, position: 840 }]
  const children = turns.flatMap(({ speaker, time, text }) => {
    const clock = [new TextRun({ text: `${time}`, color: '5F6670' }), new TextRun({ children: [new Tab()] })]
    const name = new TextRun({ text: speaker, bold: true })
    return [
      new Paragraph({ indent, tabStops, keepNext: true, spacing: { after: 0 }, children: [...clock, name] }),
      new Paragraph({ indent: { start: 840 }, children: [new TextRun(text)] }),
    ]
  })
  return Packer.toBase64String(new Document({ sections: [{ children }] }))
}

/** The same page by a browser from the command line. */
function prepareBarePrint(content: TranscriptContentForExport): () => Promise<number> {
  // Only the browser's run is timed, from its start to its exit; the page is written before that.
  // A fresh profile each round keeps one run from profiting from the last.
  return async () => {
    const folder = mkdtempSync(join(tmpdir(), 'quorvel-print-'))
    const page = join(folder, 'page.html')
    writeFileSync(page, buildPdfPage(content).html)
    const pdf = join(folder, 'page.pdf')
    const switches = [...profileSwitches(join(folder, 'profile')), '--headless=new', `--print-to-pdf=${pdf}`]
    const took = await time(() => runBare(findBrowser('linux', process.env), [...switches, pathToFileURL(page).href]))
    // Without this check, a browser that gives up early would pass for a fast one.
    if (!existsSync(pdf)) throw new Error('The bare browser printed nothing')
    await removeFolder(folder)
    return took
  }
}

declare global {
  // It has to be `var`, as `let` and `const` would not add a property to the type of `globalThis`.
  var longContent: TranscriptContentForExport
}
