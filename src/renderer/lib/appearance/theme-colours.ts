export type Rgb = readonly [red: number, green: number, blue: number]

export const BRAND_ORANGE: Rgb = [249, 115, 22]

const SENTINEL = '#010203'
const LEAST_COLOURFUL_SPREAD = 40

/** The colours of the recording aurora: the accent, unless that is grey or an orange anyway. */
export function readThemeColours(): { base: Rgb; light: boolean } {
  const root = document.documentElement
  const isDark = root.classList.contains('dark') || root.classList.contains('dark-theme')
  const accent = cssColorToRgb(getComputedStyle(root).getPropertyValue('--primary').trim())
  return {
    base: accent && isColourful(accent) && !isOrange(accent) ? accent : BRAND_ORANGE,
    light: root.classList.contains('light-theme') || !isDark,
  }
}

/** Reads any colour that the browser knows, by painting one pixel with it. */
export function cssColorToRgb(value: string): Rgb | null {
  if (!value) return null
  const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  if (!context) return null

  context.fillStyle = SENTINEL
  context.fillStyle = value
  if (context.fillStyle === SENTINEL && value.trim() !== SENTINEL) return null
  try {
    context.fillRect(0, 0, 1, 1)
    const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data
    return [red, green, blue]
  } catch {
    return null
  }
}

function isColourful(colour: Rgb): boolean {
  return Math.max(...colour) - Math.min(...colour) > LEAST_COLOURFUL_SPREAD
}

/** A hue from 15 to 65 degrees, which is a colour whose weakest channel is blue. */
function isOrange([red, green, blue]: Rgb): boolean {
  if (blue > Math.min(red, green)) return false
  const hue = red >= green ? (60 * (green - blue)) / (red - blue) : 120 - (60 * (red - blue)) / (green - blue)
  return hue >= 15 && hue <= 65
}
