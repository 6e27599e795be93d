/** The Word document. Loaded on first use: the writer is large. */
import {
  BorderStyle,
  Document,
  Footer,
  HeadingLevel,
  type IParagraphOptions,
  LevelFormat,
  LineRuleType,
  Packer,
  PageNumber,
  Paragraph,
  ShadingType,
  Tab,
  Table,
  TableCell,
  TableRow,
  TabStopType,
  TextRun,
  WidthType,
} from 'docx'
import type { Direction } from '../messages/locale'
import { directionOfText } from '../text/direction'
import { clockText } from '../time/clock'
import { type InlineRun, type MarkdownBlock, parseMarkdownBlocks, textOf } from './blocks'
import type { TranscriptContentForExport } from './content'
import { buildLocalExportDocument, type DocumentSection, type ExportDocument } from './document'
import type { ExportOptions } from './options'
import type { TimedTurn } from './turns'

/**
 * Colours are six hex digits without a leading #. The stylesheet in pdf-page.ts writes the same
 * four colours out again, so a change here needs one there to keep both exports alike.
 */
const ACCENT = 'D98C00'
const INK = '1F2328'
const QUIET = '5F6670'
const LINE = 'C9CED6'
/**
 * In half points, as Word counts font sizes: 17 is 8.5 points.
 */
const SMALL = 17

/** Left to itself, Word sets these languages in a serif font. */
const EAST_ASIAN_FONTS: Partial<Record<string, string>> = {
  ja: 'Yu Gothic',
  ko: 'Malgun Gothic',
  zh: 'Microsoft YaHei',
}

/** In twentieths of a point. */
const INCH = 1440
/**
 * 12240 by 15840 twentieths of a point, which is US Letter.
 */
const PAGE = { width: 8.5 * INCH, height: 11 * INCH }
const MARGIN = 0.9 * INCH
/**
 * 12240 less two margins of 1296 leaves 9648. Tables take this as their full width, and the footer
 * puts its right tab stop there.
 */
const TEXT_WIDTH = PAGE.width - 2 * MARGIN
/**
 * 42 points, the same width that `.timed .turn` pads in pdf-page.ts.
 */
const TIME_COLUMN = 840
const LIST_STEP = 320

/**
 * Ties each bullet paragraph to the numbering definition in the document. Both sides must use the
 * same reference, or the bullets lose their format.
 */
const BULLETS = 'bullets'
/**
 * Counted from 0, so there are nine levels, as many as a Word numbering definition holds.
 */
const DEEPEST_BULLET = 8

/** Returns the file in Base64. */
export async function buildLocalDocx(
  content: TranscriptContentForExport,
  options: ExportOptions = {},
): Promise<string> {
  const document = buildLocalExportDocument(content, options)
  // The footer stands 720 from the page edge, inside the bottom margin of 1296, so it stays clear
  // of the body text.
  const margin = { top: MARGIN, right: MARGIN, bottom: MARGIN, left: MARGIN, footer: INCH / 2 }
  return Packer.toBase64String(
    new Document({
      title: document.title,
      creator: 'Quorvel',
      styles: stylesFor(document.language),
      numbering: { config: [{ reference: BULLETS, levels: bulletLevels() }] },
      sections: [
        {
          properties: { page: { size: PAGE, margin } },
          footers: { default: footerOf(document) },
          children: [...titleOf(document), ...document.sections.flatMap((section) => sectionOf(section, document))],
        },
      ],
    }),
  )
}

/**
 * Only the part of the language before the hyphen picks the East Asian font: "zh-TW" looks up
 * "zh". For a language outside the table `eastAsia` is undefined and no such font is named.
 */
function stylesFor(language: string) {
  const eastAsia = EAST_ASIAN_FONTS[language.split('-')[0] ?? '']
  const font = { ascii: 'Calibri', hAnsi: 'Calibri', cs: 'Arial', eastAsia }
  // Takes points and converts them: font sizes to half points, spacing to twentieths. `heading(15,
  // 20, 5)` gives size 30, 400 before and 100 after. `keepNext` stops a heading from being left
  // alone at the foot of a page.
  const heading = (points: number, before: number, after: number) => ({
    run: { font, size: 2 * points, bold: true, color: INK },
    paragraph: { spacing: { before: 20 * before, after: 20 * after }, keepNext: true, keepLines: true },
  })
  // The body is 22 half points, so 11 points. With the AUTO rule, `line` counts in 240ths of a
  // line, so 276 is 1.15 lines and grows with the font. Footer paragraphs refer to the id
  // "Footer".
  return {
    default: {
      document: {
        run: { font, size: 22, color: INK, language: { value: language, eastAsia: language, bidirectional: language } },
        paragraph: { spacing: { after: 120, line: 276, lineRule: LineRuleType.AUTO } },
      },
      heading1: heading(22, 0, 2),
      heading2: heading(15, 20, 5),
      heading3: heading(12.5, 11, 3),
      heading4: heading(11, 9, 2),
    },
    paragraphStyles: [{ id: 'Footer', name: 'footer', basedOn: 'Normal', run: { size: SMALL, color: QUIET } }],
  }
}

/**
 * The text of level 0 starts at 320 and its bullet hangs 240 back, at 80. At level 2 they stand at
 * 960 and 720.
 */
function bulletLevels() {
  return Array.from({ length: DEEPEST_BULLET + 1 }, (_, level) => ({
    level,
    format: LevelFormat.BULLET,
    text: '•',
    style: { paragraph: { indent: { start: LIST_STEP * (level + 1), hanging: LIST_STEP * 0.75 } } },
  }))
}

/**
 * The accent rule is the bottom border of whichever paragraph comes last: the facts line, or the
 * title itself when there are no facts.
 */
function titleOf({ title, facts, direction }: ExportDocument): Paragraph[] {
  const line = { border: { bottom: { style: BorderStyle.SINGLE, size: 12, color: ACCENT, space: 8 } } }
  const heading = (options: IParagraphOptions = {}) =>
    paragraph([{ text: title }], direction, { heading: HeadingLevel.HEADING_1, ...options })
  if (!facts) return [heading(line)]
  const quiet = new TextRun({ text: facts, color: QUIET })
  return [heading(), new Paragraph({ ...line, bidirectional: direction === 'rtl', children: [quiet] })]
}

function sectionOf(section: DocumentSection, { direction, namesSpeakers }: ExportDocument): (Paragraph | Table)[] {
  const heading = headingOf([{ text: section.heading }], HeadingLevel.HEADING_2, direction)
  if ('markdown' in section) return [heading, ...markdownParagraphs(parseMarkdownBlocks(section.markdown), direction)]
  // One turn with a time is enough to indent the whole section, so turns without one still line up
  // with the others.
  const isTimed = section.turns.some(({ time }) => time !== null)
  const turns = section.turns.flatMap((turn, index) => {
    // The first turn has no predecessor to match, so it counts as a change of speaker and shows
    // its name if names are wanted.
    const isSameSpeaker = section.turns[index - 1]?.speaker === turn.speaker
    return turnParagraphs(turn, { showsName: namesSpeakers && !isSameSpeaker, isTimed })
  })
  return [heading, ...turns]
}

function markdownParagraphs(blocks: MarkdownBlock[], direction: Direction): (Paragraph | Table)[] {
  return blocks.flatMap((block) => paragraphsOf(block, direction))
}

function paragraphsOf(block: MarkdownBlock, direction: Direction): (Paragraph | Table)[] {
  switch (block.type) {
    case 'heading':
      // The title and the section headings already use levels 1 and 2, so Markdown headings start
      // at 3.
      return [headingOf(block.runs, block.level <= 2 ? HeadingLevel.HEADING_3 : HeadingLevel.HEADING_4, direction)]
    case 'bullet': {
      // Deeper bullets are held at level 8, because the numbering definition has no level beyond
      // it.
      const numbering = { reference: BULLETS, level: Math.min(block.level, DEEPEST_BULLET) }
      return [paragraph(block.runs, direction, { numbering, spacing: { after: 50 } })]
    }
    case 'numbered':
      // The number is written as plain text, not as Word numbering, so a list that starts at 3 in
      // the Markdown still shows 3.
      return [paragraph([{ text: `${block.n}. ` }, ...block.runs], direction, { spacing: { after: 50 } })]
    case 'table':
      // Without a paragraph between them, two tables would become one.
      return [tableOf(block.rows, direction), new Paragraph({ spacing: { after: 0 } })]
    case 'paragraph':
      return [paragraph(block.runs, direction)]
  }
}

/** The time stands in a column of its own, beside the name or, while the same person goes on, beside the words. */
function turnParagraphs(
  { speaker, time, text }: TimedTurn,
  { showsName, isTimed }: { showsName: boolean; isTimed: boolean },
): Paragraph[] {
  const start = isTimed ? TIME_COLUMN : 0
  const bidirectional = directionOfText(text) === 'rtl'
  const clock =
    time === null ? [] : [new TextRun({ text: clockText(time), color: QUIET }), new TextRun({ children: [new Tab()] })]
  // With a time, the first line hangs back to the margin for the clock, and the tab carries what
  // follows to 840. Without one nothing hangs, and the first line starts at 840 like the rest.
  const besideTime = {
    bidirectional,
    indent: { start, hanging: time === null ? 0 : start },
    tabStops: [{ type: TabStopType.LEFT, position: start }],
  }
  const words = new TextRun({ text, rightToLeft: bidirectional })
  if (!showsName) return [new Paragraph({ ...besideTime, children: [...clock, words] })]
  const name = new TextRun({ text: speaker, bold: true, rightToLeft: directionOfText(speaker) === 'rtl' })
  // `keepNext` holds the name on the same page as the words it introduces.
  return [
    new Paragraph({ ...besideTime, keepNext: true, spacing: { before: 60, after: 0 }, children: [...clock, name] }),
    new Paragraph({ bidirectional, indent: { start }, children: [words] }),
  ]
}

/**
 * The first row is the header: shaded, bold, and repeated by Word when the table runs onto another
 * page. Bold is set on copies of the runs, so the parsed blocks stay unchanged. No row is split
 * between pages.
 */
function tableOf(rows: InlineRun[][][], direction: Direction): Table {
  const border = { style: BorderStyle.SINGLE, size: 4, color: LINE }
  const cellOf = (runs: InlineRun[], isHeader: boolean) =>
    new TableCell({
      margins: { top: 60, bottom: 60, left: 110, right: 110 },
      shading: isHeader ? { type: ShadingType.CLEAR, fill: 'F3F4F6' } : undefined,
      children: [
        paragraph(isHeader ? runs.map((run) => ({ ...run, bold: true })) : runs, direction, { spacing: { after: 0 } }),
      ],
    })
  return new Table({
    width: { size: TEXT_WIDTH, type: WidthType.DXA },
    columnWidths: columnWidths(rows),
    visuallyRightToLeft: direction === 'rtl',
    borders: {
      top: border,
      bottom: border,
      left: border,
      right: border,
      insideHorizontal: border,
      insideVertical: border,
    },
    rows: rows.map(
      (cells, index) =>
        new TableRow({
          tableHeader: index === 0,
          cantSplit: true,
          children: cells.map((runs) => cellOf(runs, index === 0)),
        }),
    ),
  })
}

/** By the longest text in each column, within limits. */
function columnWidths(rows: InlineRun[][][]): number[] {
  // The first row decides how many columns there are, and a cell missing from a later row counts
  // as empty. Longest texts of 3, 20 and 100 characters become 8, 20 and 48.
  const lengths = (rows[0] ?? []).map((_, column) =>
    Math.min(48, Math.max(8, ...rows.map((cells) => textOf(cells[column] ?? []).length))),
  )
  const total = lengths.reduce((sum, length) => sum + length, 0)
  // Lengths of 8, 20 and 48 add up to 76 and give 1015, 2538 and 6093. Rounding down keeps the
  // sum, here 9646, from passing the text width.
  return lengths.map((length) => Math.floor((TEXT_WIDTH * length) / total))
}

function footerOf({ footer }: ExportDocument): Footer {
  // Word fills in both page numbers itself, so they follow the real layout. The tab pushes them to
  // the right margin.
  const pages = new TextRun({ children: [new Tab(), PageNumber.CURRENT, ' / ', PageNumber.TOTAL_PAGES] })
  const tabStops = [{ type: TabStopType.RIGHT, position: TEXT_WIDTH }]
  return new Footer({
    children: [new Paragraph({ style: 'Footer', tabStops, children: [new TextRun(footer), pages] })],
  })
}

/** A model writes its headings in English, so they run like the document, whatever their own letters. */
function headingOf(runs: InlineRun[], heading: IParagraphOptions['heading'], direction: Direction): Paragraph {
  return new Paragraph({ heading, bidirectional: direction === 'rtl', children: textRuns(runs) })
}

function paragraph(runs: InlineRun[], surroundings: Direction, options: IParagraphOptions = {}): Paragraph {
  // The whole text decides the direction, and the surroundings only when it has none of its own,
  // as a cell with nothing but digits may. It is set after `options`, so a caller cannot override
  // it.
  const direction = directionOfText(textOf(runs)) ?? surroundings
  return new Paragraph({ ...options, bidirectional: direction === 'rtl', children: textRuns(runs) })
}

function textRuns(runs: InlineRun[]): TextRun[] {
  // Each line becomes a run of its own, because Word does not break a line at a newline inside a
  // text: "a\nb" gives "a", then "b" with a break before it. The index starts again for each run,
  // so a new run alone starts no new line.
  return runs.flatMap(({ text, bold, italic }) =>
    text.split('\n').map((line, index) => {
      const rightToLeft = directionOfText(line) === 'rtl'
      return new TextRun({ text: line, bold, italics: italic, break: index > 0 ? 1 : undefined, rightToLeft })
    }),
  )
}
