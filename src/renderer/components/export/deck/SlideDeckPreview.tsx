/*
 * Draws recap slides as HTML in the proportions of the page. layOutSlide turns a slide into boxes
 * on a page of PAGE_W by PAGE_H, SlideElement draws them at that size, and ScaledSlide shrinks the
 * finished page to its card with a CSS transform. Because scaling comes after layout, lines break
 * at the same places however wide the card is.
 */
import { DECK_FONT, layOutSlide, PAGE_H, PAGE_W, pt, type SlideBox } from '@shared/export/deck/layout'
import type { RecapSlide } from '@shared/export/deck/slides'
import { directionOfText } from '@shared/text/direction'
import { Image } from 'lucide-react'
import { type CSSProperties, useEffect, useRef, useState } from 'react'

/** A sketch of the PowerPoint file, drawn from the same layout. */
export function SlideDeckPreview({ slides }: { slides: readonly RecapSlide[] }) {
  return (
    <ol className="mx-auto flex w-full max-w-180 flex-col gap-4">
      {slides.map((slide, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a slide is known by its number
        <ScaledSlide key={index} slide={slide} index={index} />
      ))}
    </ol>
  )
}

/**
 * Stands in for the first render, before the card's width is known.
 */
const SCALE_BEFORE_MEASURED = 0.5

/** Laid out at full size, and then made as wide as its card. */
function ScaledSlide({ slide, index }: { slide: RecapSlide; index: number }) {
  const card = useRef<HTMLLIElement>(null)
  const [width, setWidth] = useState(0)
  useEffect(() => {
    const element = card.current
    if (!element) return
    // The observer also reports once when observing begins, so this sets the first width as well
    // as later ones.
    const observer = new ResizeObserver(() => setWidth(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  // The division comes first: an unmeasured width of 0 gives 0, which is falsy and selects the
  // fallback. A card a quarter as wide as the page gives 0.25.
  const scale = width / PAGE_W || SCALE_BEFORE_MEASURED
  // A transform does not change the space an element takes, and the page is positioned absolutely,
  // so the card gets its height from the aspect ratio. The origin at the top left keeps the
  // shrunken page in the card's corner.
  return (
    <li
      ref={card}
      style={{ aspectRatio: `${PAGE_W} / ${PAGE_H}`, background: '#fff' }}
      className="relative w-full overflow-hidden rounded-control shadow-pop"
    >
      <div
        style={{ width: PAGE_W, height: PAGE_H, transform: `scale(${scale})`, transformOrigin: '0 0' }}
        className="absolute top-0 left-0"
      >
        {layOutSlide(slide, index).map((box, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the elements of a slide never move
          <SlideElement key={place} box={box} />
        ))}
      </div>
    </li>
  )
}

const LIST_LINE_HEIGHT = 1.18
const PICTURE_ICON = '#9CA3AF'

/** The colours and sizes are those of the file, not of our pages. */
function SlideElement({ box }: { box: SlideBox }) {
  // The default size must match the one in styleOf, since the space after a bullet is derived from
  // it: size 20 gives 20 × 0.55, or 11 points.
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
 * Colours come without their #, so it is added here. A missing fill, line or colour stays
 * undefined, and React then leaves the property out.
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
 * The lines are flex rows, so alignment goes through justify-content. Undefined means the start,
 * which follows the direction of the text, as flex-end does.
 */
function justify({ align }: SlideBox): CSSProperties['justifyContent'] {
  return align === 'center' ? 'center' : align === 'end' ? 'flex-end' : undefined
}
