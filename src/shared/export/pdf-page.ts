/** An exported document as one HTML page, for the browser to print. */

import { directionOfText } from '../text/direction'
import { escapeHtml } from '../text/escape-html'
import { clockText } from '../time/clock'
import { type InlineRun, type MarkdownBlock, parseMarkdownBlocks, textOf } from './blocks'
import type { TranscriptContentForExport } from './content'
import { buildLocalExportDocument, type DocumentSection, type ExportDocument } from './document'
import type { ExportOptions } from './options'
import type { TimedTurn } from './turns'

/**
 * Some rules depend on markup written below. `.nested` reads `--level` from the item's own style
 * attribute, and `.timed .turn` keeps 42pt free for the `time` element, which is placed absolutely
 * within its turn. The logical `inline-start` properties move that column to the right side in
 * right-to-left turns.
 */
const STYLE = `
body { margin: 0; }
.document { color: #1f2328; font: 10.5pt/1.5 Calibri, Carlito, "Helvetica Neue", Arial, "Noto Sans", sans-serif; }
h1, h2, h3, h4, p, li, td, th { overflow-wrap: anywhere; }
h1, h2, h3, h4 { line-height: 1.25; break-after: avoid; }
h1 { margin: 0; font-size: 22pt; }
h2 { margin: 22pt 0 6pt; font-size: 15pt; }
h3 { margin: 12pt 0 4pt; font-size: 12pt; }
h4 { margin: 10pt 0 3pt; font-size: 10.5pt; }
p { margin: 0 0 6pt; orphans: 2; widows: 2; }
header { padding-bottom: 10pt; border-bottom: 1.5pt solid #d98c00; }
.facts { margin: 4pt 0 0; color: #5f6670; }
ul, ol { margin: 0 0 8pt; padding-inline-start: 18pt; }
li { margin-bottom: 2.5pt; }
.nested { margin-inline-start: calc(var(--level) * 16pt); }
table { margin: 4pt 0 10pt; border-collapse: collapse; }
th, td { padding: 3.5pt 8pt; border: 0.5pt solid #c9ced6; text-align: start; vertical-align: top; }
th { background: #f3f4f6; }
tr { break-inside: avoid; }
.turn { position: relative; margin-bottom: 8pt; }
.timed .turn { padding-inline-start: 42pt; }
.turn p { margin: 0; }
.speaker { font-weight: bold; break-after: avoid; }
time { position: absolute; inset-inline-start: 0; color: #5f6670; font-variant-numeric: tabular-nums; }
`

/** What to print, and the text that stands on every page. */
export function buildPdfPage(
  content: TranscriptContentForExport,
  options?: ExportOptions,
): { html: string; footer: string } {
  const document = buildLocalExportDocument(content, options)
  const { title, language, footer } = document
  const head = `<meta charset="utf-8"><title>${escapeHtml(title)}</title>`
  const page = `<body>${writeDocument(document)}</body>`
  // The footer is returned beside the page and is not part of the HTML, so the caller has to place
  // it when printing.
  return { html: `<!doctype html><html lang="${escapeHtml(language)}"><head>${head}</head>${page}</html>`, footer }
}

/** The document with its styles, as far as this many paragraphs of the transcript. */
export function buildPagePreview(content: TranscriptContentForExport, options: ExportOptions, turns: number): string {
  const { sections, ...document } = buildLocalExportDocument(content, options)
  // The limit counts turns within each transcript section. Sections of Markdown stay whole.
  const cut = sections.map((section) =>
    'turns' in section ? { ...section, turns: section.turns.slice(0, turns) } : section,
  )
  // Returns a fragment without `<html>` or `<head>`, unlike the page for printing.
  return writeDocument({ ...document, sections: cut })
}

function writeDocument({ title, facts, direction, sections, namesSpeakers }: Omit<ExportDocument, 'footer'>): string {
  const body = sections.map((section) => writeSection(section, namesSpeakers)).join('')
  // An empty `facts` stays an empty string here, so the header then gets no empty paragraph.
  const factsLine = facts && `<p class="facts">${escapeHtml(facts)}</p>`
  const header = `<header><h1 dir="auto">${escapeHtml(title)}</h1>${factsLine}</header>`
  return `<style>${STYLE}</style><div class="document" dir="${direction}">${header}${body}</div>`
}

/**
 * Builds the HTML in one pass and keeps at most one list open. Neighbouring items of the same kind
 * share a list, and whatever else comes between them closes it.
 */
export function blocksToHtml(blocks: MarkdownBlock[]): string {
  let html = ''
  let list: 'ul' | 'ol' | null = null
  // Does nothing while the kind of list stays the same, so a list keeps the direction of its first
  // item. Otherwise it closes the old list before opening the next, and null only closes.
  const setList = (next: typeof list, direction = '') => {
    if (next === list) return
    html += `${list ? `</${list}>` : ''}${next ? `<${next}${direction}>` : ''}`
    list = next
  }
  for (const block of blocks) {
    if (block.type === 'table') {
      setList(null)
      html += writeTable(block.rows)
      continue
    }
    // Tables are handled before this point because they hold rows and have no `runs`.
    const [words, direction] = [writeRuns(block.runs), directionAttribute(block.runs)]
    if (block.type === 'bullet') {
      setList('ul', direction)
      // Deeper bullets are not put into lists of their own. They stay in the same `<ul>`, and the
      // stylesheet indents them by 16pt for each level.
      html += `<li${block.level > 0 ? ` class="nested" style="--level: ${block.level}"` : ''}>${words}</li>`
    } else if (block.type === 'numbered') {
      setList('ol', direction)
      // `value` keeps the number from the Markdown: an item 3 after an interruption opens a new
      // `<ol>` but still shows 3.
      html += `<li value="${block.n}">${words}</li>`
    } else {
      setList(null)
      // `h1` and `h2` are taken by the title and the section headings, so Markdown starts at `h3`.
      const tag = block.type === 'paragraph' ? 'p' : block.level === 1 ? 'h3' : 'h4'
      // A model writes its headings in English, whatever the language of the words below them.
      html += `<${tag}${block.type === 'paragraph' ? direction : ''}>${words}</${tag}>`
    }
  }
  // Closes a list that runs to the last block. Without this its end tag would be missing.
  setList(null)
  return html
}

function writeSection(section: DocumentSection, namesSpeakers: boolean): string {
  const heading = `<h2>${escapeHtml(section.heading)}</h2>`
  if ('markdown' in section) return heading + blocksToHtml(parseMarkdownBlocks(section.markdown))
  // A single turn with a time reserves the time column for the whole section, so all its words
  // line up.
  const isTimed = section.turns.some(({ time }) => time !== null)
  const turns = section.turns.map((turn, index) => {
    // The first turn is compared with undefined, so its name appears whenever names are wanted.
    const isSameSpeaker = section.turns[index - 1]?.speaker === turn.speaker
    return writeTurn(turn, namesSpeakers && !isSameSpeaker)
  })
  return `${heading}<div${isTimed ? ' class="timed"' : ''}>${turns.join('')}</div>`
}

function writeTurn({ speaker, time, text }: TimedTurn, showsName: boolean): string {
  // The clock comes first and takes up no line, so it stands beside the name, or beside the words
  // when the name is left out.
  const clock = time === null ? '' : `<time>${clockText(time)}</time>`
  const name = showsName ? `<p class="speaker">${escapeHtml(speaker)}</p>` : ''
  // When the text shows no clear direction, `auto` leaves the choice to the browser.
  return `<div class="turn" dir="${directionOfText(text) ?? 'auto'}">${clock}${name}<p>${escapeHtml(text)}</p></div>`
}

function writeTable(rows: InlineRun[][][]): string {
  const writeRow = (cells: InlineRun[][], tag: 'th' | 'td') =>
    `<tr>${cells.map((runs) => `<${tag}${directionAttribute(runs)}>${writeRuns(runs)}</${tag}>`).join('')}</tr>`
  // The first row becomes the header. A table of one row gets an empty body.
  const [header = [], ...others] = rows
  return `<table><thead>${writeRow(header, 'th')}</thead><tbody>${others.map((row) => writeRow(row, 'td')).join('')}</tbody></table>`
}

function writeRuns(runs: InlineRun[]): string {
  return runs
    .map(({ text, bold, italic }) => {
      // Escaping has to come before the line breaks are put in, or the `<br>` tags would be
      // escaped too and show up as text.
      const words = escapeHtml(text).replaceAll('\n', '<br>')
      const slanted = italic ? `<em>${words}</em>` : words
      return bold ? `<strong>${slanted}</strong>` : slanted
    })
    .join('')
}

/**
 * Returns nothing when the words have no direction of their own, so the element takes the
 * direction of what surrounds it.
 */
function directionAttribute(runs: InlineRun[]): string {
  const direction = directionOfText(textOf(runs))
  return direction ? ` dir="${direction}"` : ''
}
