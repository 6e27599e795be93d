export type Rgb = readonly [red: number, green: number, blue: number]

const SENTINEL = '#010203'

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
