/** Writes a recap deck as a PowerPoint file. Loaded on first use: the writer is large. */
import {
  DECK_FONT,
  FRAME,
  layOutSlide,
  PAGE_H,
  PAGE_W,
  type SlideBox,
  UNITS_PER_INCH,
} from '@shared/export/deck/layout'
import type { RecapSlide, SlideScreenshot } from '@shared/export/deck/slides'
import { directionOfText } from '@shared/text/direction'
import PptxGenJS from 'pptxgenjs'

const LINE_HEIGHT = 1.1
const BULLET = '2022'

/** `readPicture` returns a data address, or null for a picture that is gone. */
export async function writeDeck(
  slides: RecapSlide[],
  title: string,
  readPicture: (screenshot: SlideScreenshot) => Promise<string | null>,
): Promise<Uint8Array> {
  const deck = new PptxGenJS()
  const layout = { name: 'recap', width: inches(PAGE_W), height: inches(PAGE_H) }
  deck.defineLayout(layout)
  deck.layout = layout.name
  deck.title = title
  deck.author = 'Quorvel'
  deck.company = 'Quorvel'
  deck.theme = { headFontFace: DECK_FONT, bodyFontFace: DECK_FONT }
  for (const [index, slide] of slides.entries()) {
    const page = deck.addSlide()
    for (const box of layOutSlide(slide, index)) {
      draw(page, box)
      const data = box.screenshot && (await readPicture(box.screenshot))
      if (data) page.addImage({ data, altText: box.screenshot?.caption, ...insideFrame(box) })
    }
  }
  return (await deck.write({ outputType: 'uint8array' })) as Uint8Array
}

function draw(page: PptxGenJS.Slide, box: SlideBox): void {
  const { texts = [], fill, line, radius = 0 } = box
  const place = { x: inches(box.x), y: inches(box.y), w: inches(box.width), h: inches(box.height) }
  const shape = {
    shape: radius > 0 ? ('roundRect' as const) : ('rect' as const),
    rectRadius: inches(radius),
    fill: fill ? { color: fill } : undefined,
    line: line && { color: line.colour, width: line.points },
  }
  if (!texts.some(Boolean)) {
    if (fill || line) page.addShape(shape.shape, { ...place, ...shape })
    return
  }
  const { size = 20, gap = 0, isBold, isList, colour, align = 'start', vertical, padding = 0 } = box
  page.addText(
    texts.map((text) => {
      const isRightToLeft = directionOfText(text) === 'rtl'
      const [start, end] = isRightToLeft ? (['right', 'left'] as const) : (['left', 'right'] as const)
      const options = {
        breakLine: true,
        rtlMode: isRightToLeft,
        align: align === 'center' ? ('center' as const) : align === 'end' ? end : start,
        paraSpaceAfter: gap,
        bullet: isList ? { characterCode: BULLET, indent: size * 0.9 } : undefined,
      }
      return { text, options }
    }),
    {
      ...place,
      ...(fill || line ? shape : {}),
      fontFace: DECK_FONT,
      fontSize: size,
      bold: isBold,
      color: colour,
      lineSpacingMultiple: isList ? LINE_HEIGHT : undefined,
      valign: vertical ?? 'top',
      margin: [0, padding * 0.72, 0, padding * 0.72],
      fit: 'shrink',
    },
  )
}

function insideFrame({ x, y, width, height }: SlideBox) {
  const [w, h] = [width - 2 * FRAME, height - 2 * FRAME]
  return { x: inches(x + FRAME), y: inches(y + FRAME), w: inches(w), h: inches(h) }
}

function inches(units: number): number {
  return units / UNITS_PER_INCH
}
