import { layOutSlide, PAGE_H, PAGE_W } from '@shared/export/deck/layout'
import type { RecapSlide } from '@shared/export/deck/slides'
import { useEffect, useRef, useState } from 'react'
import { SlideElement } from './SlideElement'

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

const SCALE_BEFORE_MEASURED = 0.5

/** Laid out at full size, and then made as wide as its card. */
function ScaledSlide({ slide, index }: { slide: RecapSlide; index: number }) {
  const card = useRef<HTMLLIElement>(null)
  const [width, setWidth] = useState(0)
  useEffect(() => {
    const element = card.current
    if (!element) return
    const observer = new ResizeObserver(() => setWidth(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  const scale = width / PAGE_W || SCALE_BEFORE_MEASURED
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
