/*
 * Draws one box of a slide as an absolutely placed element, with a picture icon for a screenshot
 * and a row for each line of text. styleOf turns the box's geometry, colours and type into CSS,
 * and justify aligns the rows. Positions are in page units, so the parent must be a positioned
 * element of page size.
 */
import { DECK_FONT, pt, type SlideBox } from '@shared/export/deck/layout'
import { directionOfText } from '@shared/text/direction'
import { Image } from 'lucide-react'
import type { CSSProperties } from 'react'

const LIST_LINE_HEIGHT = 1.18
const PICTURE_ICON = '#9CA3AF'

/** The colours and sizes are those of the file, not of our pages. */
export function SlideElement({ box }: { box: SlideBox }) {
  // A box may have no texts, as a plain shape does. The fallback size is repeated in styleOf and
  // has to stay equal there, because the bullet gap is a share of it.
  const { texts = [], isList, size = 20, gap = 0, screenshot } = box
  return (
    <div style={styleOf(box)}>
      {screenshot && <Image color={PICTURE_ICON} size={64} style={{ margin: 'auto' }} />}
      {texts.map((text, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a slide never move
          key={index}
          dir={directionOfText(text) ?? undefined}
          style={{ display: 'flex', gap: pt(size * 0.55), marginBottom: pt(gap), justifyContent: justify(box) }}
        >
          {isList && <span aria-hidden>•</span>}
          <span>{text}</span>
        </div>
      ))}
    </div>
  )
}

/**
 * Border and padding count towards width and height through border-box, so a framed box keeps its
 * laid-out size.
 */
function styleOf(box: SlideBox): CSSProperties {
  const { x, y, width, height, fill, line, radius, padding = 0, isList, size = 20, isBold, colour } = box
  return {
    position: 'absolute',
    left: x,
    top: y,
    width,
    height,
    boxSizing: 'border-box',
    overflow: 'hidden',
    display: 'flex',
    flexDirection: 'column',
    justifyContent: box.vertical === 'middle' ? 'center' : undefined,
    paddingInline: padding,
    background: fill && `#${fill}`,
    border: line && `${pt(line.points)}px solid #${line.colour}`,
    borderRadius: radius,
    color: colour && `#${colour}`,
    fontFamily: `${DECK_FONT}, Carlito, sans-serif`,
    fontSize: pt(size),
    fontWeight: isBold ? 700 : 400,
    lineHeight: isList ? LIST_LINE_HEIGHT : 1.1,
  }
}

/**
 * Anything but center and end falls to the row's own start, which is the right side for
 * right-to-left text.
 */
function justify({ align }: SlideBox): CSSProperties['justifyContent'] {
  return align === 'center' ? 'center' : align === 'end' ? 'flex-end' : undefined
}
