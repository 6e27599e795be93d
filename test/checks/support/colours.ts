/** Channels from 0 to 255, opacity from 0 to 1. */
export type Colour = [red: number, green: number, blue: number, opacity: number]

export function parseColour(text: string): Colour {
  const hex = text
    .match(/^#(..)(..)(..)$/)
    ?.slice(1)
    .map((pair) => Number.parseInt(pair, 16))
  const parts =
    hex ??
    text
      .match(/^rgb\((\d+) (\d+) (\d+) \/ ([\d.]+)\)$/)
      ?.slice(1)
      .map(Number)
  if (!parts) throw new Error(`Not a colour that can be checked: ${text}`)
  const [red = 0, green = 0, blue = 0, opacity = 1] = parts
  return [red, green, blue, opacity]
}

export function over(top: Colour, under: Colour): Colour {
  const mix = (channel: 0 | 1 | 2) => top[channel] * top[3] + under[channel] * (1 - top[3])
  return [mix(0), mix(1), mix(2), 1]
}

/** The contrast ratio of WCAG 2. */
export function contrast(one: Colour, other: Colour): number {
  const lights = [toXyz(one).y + 0.05, toXyz(other).y + 0.05]
  return Math.max(...lights) / Math.min(...lights)
}

/** The distance in CIE L*a*b*. */
export function difference(one: Colour, other: Colour): number {
  const [first, second] = [toLab(one), toLab(other)]
  return Math.hypot(first.l - second.l, first.a - second.a, first.b - second.b)
}

function toXyz([red, green, blue]: Colour) {
  const linear = (channel: number) =>
    channel / 255 <= 0.04045 ? channel / 255 / 12.92 : ((channel / 255 + 0.055) / 1.055) ** 2.4
  const weigh = (r: number, g: number, b: number) => r * linear(red) + g * linear(green) + b * linear(blue)
  return { x: weigh(0.4124, 0.3576, 0.1805), y: weigh(0.2126, 0.7152, 0.0722), z: weigh(0.0193, 0.1192, 0.9505) }
}

function toLab(colour: Colour) {
  const { x, y, z } = toXyz(colour)
  const bend = (share: number) => (share > 0.008856 ? Math.cbrt(share) : 7.787 * share + 16 / 116)
  return { l: 116 * bend(y) - 16, a: 500 * (bend(x / 0.95047) - bend(y)), b: 200 * (bend(y) - bend(z / 1.08883)) }
}
