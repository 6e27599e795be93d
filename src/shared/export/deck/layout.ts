/** Where everything on a slide stands. The file and its preview are both drawn from this, so they look the same. */
import { fullClock } from '../../time/clock'
import type { RecapSlide, SlideScreenshot } from './slides'

/** In page units, of which an inch has 100. */
export const PAGE_W = 1333
/**
 * 13.33 by 7.5 inches, the 16:9 shape of a wide slide.
 */
export const PAGE_H = 750
const MARGIN_X = 70
/**
 * 1333 less two margins of 70 leaves 1193.
 */
const CONTENT_W = PAGE_W - 2 * MARGIN_X
const BODY_Y = 190
/**
 * The body ends at 190 + 480 = 670, which keeps it clear of the foot line at 695.
 */
const BODY_H = 480
export const UNITS_PER_INCH = 100

export const DECK_FONT = 'Calibri'

/**
 * Hex values without a leading `#`.
 */
const DECK_COLOURS = {
  orange: 'C2570C',
  ink: '111827',
  body: '1F2937',
  muted: '6B7280',
  rule: 'E5E7EB',
  white: 'FFFFFF',
  softOrange: 'FFF4E8',
  orangeLine: 'F0C08F',
  picture: 'F3F4F6',
}

/** An element of a slide. Sizes of type and gaps are in points. */
export interface SlideBox {
  /**
   * Position and size are in page units, counted from the top left corner of the slide.
   */
  x: number
  y: number
  width: number
  height: number
  /** A paragraph each. */
  texts?: string[]
  isList?: boolean
  size?: number
  gap?: number
  isBold?: boolean
  colour?: string
  align?: 'center' | 'end'
  vertical?: 'middle'
  fill?: string
  line?: { colour: string; points: number }
  radius?: number
  padding?: number
  /** Where the screenshot of this moment stands. */
  screenshot?: SlideScreenshot
}

/**
 * With the gap of 40 this leaves 1193 - 670 - 40 = 483 units for the picture.
 */
const COLUMN_BESIDE_PICTURE = 670
const PICTURE_GAP = 40
/**
 * Leaves room for the caption: 190 + 420 + 10 + 30 = 650, still within the body.
 */
const TALLEST_PICTURE = 420
/** Around a picture. */
export const FRAME = 3
/**
 * `rowHeight` is the step from one row to the next, so 87 - 62 = 25 units stay free between rows.
 */
const CHIP = { perRow: 3, gapX: 30, height: 62, rowHeight: 87 }

/**
 * An inch is 72 points or 100 page units, so 18 points are 25 units.
 */
export function pt(points: number): number {
  return (points * UNITS_PER_INCH) / 72
}

/** `index` counts from 0. */
export function layOutSlide(slide: RecapSlide, index: number): SlideBox[] {
  switch (slide.kind) {
    case 'title':
      return titleSlide(slide)
    case 'bullets':
      return [...contentMaster(index), ...header(slide.title), bulletList(slide.bullets, CONTENT_W)]
    case 'chapter':
      return [...contentMaster(index), ...chapterSlide(slide)]
    case 'topics':
      return [...contentMaster(index), ...topicsSlide(slide)]
  }
}

function titleSlide({ title, meta, attendees }: Extract<RecapSlide, { kind: 'title' }>): SlideBox[] {
  const { orange, ink, muted, body } = DECK_COLOURS
  const line = { x: MARGIN_X, width: CONTENT_W }
  // Each box has a fixed place. Without facts or attendees its text is empty, and nothing moves
  // up.
  return [
    { x: 0, y: 0, width: 12, height: PAGE_H, fill: orange },
    { ...line, y: 170, height: 210, texts: [title], size: 44, isBold: true, colour: ink, vertical: 'middle' },
    { x: MARGIN_X, y: 400, width: 100, height: 6, fill: orange },
    { ...line, y: 430, height: 45, texts: [meta.join(' · ')], size: 20, colour: muted },
    { ...line, y: 490, height: 130, texts: [attendees.join(', ')], size: 18, colour: body },
  ]
}

/** Under every slide but the first. */
function contentMaster(index: number): SlideBox[] {
  const { orange, muted } = DECK_COLOURS
  // The page number is `index + 1`, so the slide after the title bears a 2. Its box ends exactly
  // at the right margin.
  const foot = { y: 695, height: 35, size: 10, colour: muted }
  return [
    { x: 0, y: 0, width: 12, height: PAGE_H, fill: orange },
    { ...foot, x: MARGIN_X, width: 300, texts: ['Quorvel'], isBold: true },
    { ...foot, x: PAGE_W - MARGIN_X - 80, width: 80, texts: [String(index + 1)], align: 'end' },
  ]
}

function header(title: string, kicker?: string): SlideBox[] {
  const { orange, ink } = DECK_COLOURS
  // `as const` keeps `'middle'` a literal type. As a plain `string` it would not fit `SlideBox`.
  const line = { x: MARGIN_X, width: CONTENT_W, isBold: true, vertical: 'middle' } as const
  // The kicker has a strip of its own above the title, so titles stand at the same height with or
  // without one.
  return [
    ...(kicker ? [{ ...line, y: 40, height: 35, texts: [kicker], size: 13, colour: orange }] : []),
    { ...line, y: 75, height: 75, texts: [title], size: 30, colour: ink },
    { x: MARGIN_X, y: 155, width: 100, height: 6, fill: orange },
  ]
}

function bulletList(texts: string[], width: number): SlideBox {
  const { body } = DECK_COLOURS
  // The box takes the full height of the body, however few bullets there are.
  return { x: MARGIN_X, y: BODY_Y, width, height: BODY_H, texts, isList: true, size: 20, gap: 10, colour: body }
}

function chapterSlide({ title, kicker, bullets, screenshot }: Extract<RecapSlide, { kind: 'chapter' }>): SlideBox[] {
  // The text gives up width only when there is a picture. The picture keeps its place on the right
  // even if the chapter has no bullets.
  const column = screenshot ? COLUMN_BESIDE_PICTURE : CONTENT_W
  return [
    ...header(title, kicker),
    ...(bullets.length > 0 ? [bulletList(bullets, column)] : []),
    ...(screenshot ? picture(screenshot, MARGIN_X + column + PICTURE_GAP) : []),
  ]
}

function picture(screenshot: SlideScreenshot, x: number): SlideBox[] {
  const { rule, picture: fill, muted } = DECK_COLOURS
  const room = PAGE_W - MARGIN_X - x
  // A screenshot without a usable size is taken as 16:9, which also avoids a division by zero.
  const ratio = screenshot.width > 0 && screenshot.height > 0 ? screenshot.width / screenshot.height : 16 / 9
  // Fits the picture to the width first, then limits its height. In 483 units, 1600 × 900 becomes
  // about 483 × 272, while 900 × 1600 would be 859 high, so it is cut to 420 and gets a width of
  // about 236.
  const height = Math.min(room / ratio, TALLEST_PICTURE)
  const width = Math.min(room, height * ratio)
  // The frame grows outwards by `FRAME` on each side. Whoever draws this box must set the picture
  // that far inside it to keep the size worked out above.
  const frame = { x: x - FRAME, y: BODY_Y - FRAME, width: width + 2 * FRAME, height: height + 2 * FRAME }
  const { caption = `Screenshot at ${fullClock(screenshot.timestampSeconds)}` } = screenshot
  return [
    { ...frame, fill, line: { colour: rule, points: 0.72 }, screenshot },
    { x, y: BODY_Y + height + 10, width: room, height: 30, texts: [caption], size: 11, colour: muted },
  ]
}

function topicsSlide({ title, topics, footnote }: Extract<RecapSlide, { kind: 'topics' }>): SlideBox[] {
  const { softOrange, orangeLine, ink, muted } = DECK_COLOURS
  // Three chips and two gaps fill the line: (1193 - 60) / 3 is about 378 each.
  const width = (CONTENT_W - (CHIP.perRow - 1) * CHIP.gapX) / CHIP.perRow
  const top = BODY_Y + 5
  // Fills row by row. The fifth topic has index 4, so it goes to column 1 of row 1, at x ≈ 478 and
  // y = 195 + 87 = 282.
  const chips = topics.map(
    (topic, index): SlideBox => ({
      x: MARGIN_X + (index % CHIP.perRow) * (width + CHIP.gapX),
      y: top + Math.floor(index / CHIP.perRow) * CHIP.rowHeight,
      width,
      height: CHIP.height,
      texts: [topic],
      size: 17,
      colour: ink,
      align: 'center',
      vertical: 'middle',
      fill: softOrange,
      line: { colour: orangeLine, points: 0.75 },
      radius: 15,
      padding: 12,
    }),
  )
  // Rounds up so that a row that is not full counts too: 7 topics take 3 rows, and the footnote
  // starts at 195 + 261 = 456.
  const below = top + Math.ceil(topics.length / CHIP.perRow) * CHIP.rowHeight
  const note = { x: MARGIN_X, y: below, width: CONTENT_W, height: 35, size: 13, colour: muted }
  return [...header(title), ...chips, ...(footnote ? [{ ...note, texts: [footnote] }] : [])]
}
