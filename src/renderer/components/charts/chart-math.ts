/** The geometry of the charts: plain numbers in, numbers and SVG paths out. */

interface Point {
  x: number
  y: number
}

/** A drawing and the margins around its plot; y grows downwards. */
export interface PlotBox {
  width: number
  height: number
  left: number
  right: number
  top: number
  bottom: number
}

interface BarSlot {
  x: number
  width: number
  /** Its centre. */
  cx: number
}

interface StackPiece {
  series: number
  path: string
  y: number
  height: number
}

interface DonutArc {
  /** Its place in the caller's list. */
  index: number
  /** 0 to 1. */
  share: number
  dasharray: string
  dashoffset: number
}

/** What can't be drawn, from NaN to a negative length, counts as nothing. */
export function clean(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0
}

/** For paths: one decimal place. */
function r1(value: number): number {
  return Math.round(value * 10) / 10
}

/** The top of an axis: the next 1, 2.5 or 5 times a power of ten. */
export function niceMax(values: readonly unknown[], floor = 1): number {
  const largest = values.reduce<number>((max, value) => Math.max(max, clean(value)), clean(floor))
  const power = 10 ** Math.floor(Math.log10(largest))
  return ([1, 2.5, 5].find((step) => step * power >= largest) ?? 10) * power
}

export function ticks(max: number, count = 4): number[] {
  if (!clean(max)) return [0]
  return Array.from({ length: count + 1 }, (_, index) => (max * index) / count)
}

function slotX(index: number, slots: number, { width, left, right }: PlotBox): number {
  return left + (width - left - right) * (slots > 1 ? index / (slots - 1) : 0.5)
}

export function valueY(value: unknown, max: number, { height, top, bottom }: PlotBox): number {
  return top + (height - top - bottom) * (1 - fraction(value, max))
}

/** With more slots than values, the last slots stay free: days still to come. */
export function seriesPoints(values: readonly unknown[], max: number, box: PlotBox, slots = values.length): Point[] {
  return values.map((value, index) => ({ x: slotX(index, slots, box), y: valueY(value, max, box) }))
}

/** A curve through the points that never rises above or falls below two neighbours. */
export function smoothPath(points: readonly Point[]): string {
  const tangents = monotoneTangents(points)
  return points
    .map((q, index) => {
      const p = points[index - 1]
      if (!p) return `M${at(q)}`
      const [leaving = 0, arriving = 0] = tangents.slice(index - 1, index + 1)
      const third = (q.x - p.x) / 3
      const leave = { x: p.x + third, y: p.y + leaving * third }
      const arrive = { x: q.x - third, y: q.y - arriving * third }
      return `C${at(leave)} ${at(arrive)} ${at(q)}`
    })
    .join(' ')
}

/** The smooth curve with the area below it. */
export function areaPath(points: readonly Point[], { height, bottom }: PlotBox): string {
  const [first] = points
  return first ? `${smoothPath(points)} V${r1(height - bottom)} H${r1(first.x)} Z` : ''
}

/** The Fritsch–Carlson method. */
export function monotoneTangents(points: readonly Point[]): number[] {
  const slopes = points.slice(1).map((q, index) => {
    const p = points[index] ?? q
    return q.x > p.x ? (q.y - p.y) / (q.x - p.x) : 0
  })
  const tangents = points.map((_, index) => {
    const before = slopes[index - 1] ?? slopes[index] ?? 0
    const after = slopes[index] ?? before
    return before * after > 0 ? (before + after) / 2 : 0
  })
  slopes.forEach((slope, index) => {
    const [start = 0, end = 0] = tangents.slice(index, index + 2)
    // Beside a level stretch both tangents are 0 already.
    const steepness = slope && Math.hypot(start / slope, end / slope)
    if (steepness <= 3) return
    tangents[index] = (start * 3) / steepness
    tangents[index + 1] = (end * 3) / steepness
  })
  return tangents
}

function circumference(radius: number): number {
  return 2 * Math.PI * radius
}

/** 0 to 1. */
export function fraction(used: unknown, total: unknown): number {
  return clean(total) ? Math.min(1, clean(used) / clean(total)) : 0
}

/** A point on a circle, `turn` (0 to 1) clockwise from twelve o'clock. */
export function polar(centre: number, radius: number, turn: number): Point {
  const angle = 2 * Math.PI * turn
  return { x: r1(centre + radius * Math.sin(angle)), y: r1(centre - radius * Math.cos(angle)) }
}

export function ringDash(share: number, radius: number): string {
  const around = circumference(radius)
  return `${r1(around * share)} ${r1(around)}`
}

export function donutArcs(values: readonly unknown[], radius: number): DonutArc[] {
  const sizes = values.map(clean)
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const around = clean(circumference(radius))
  if (!total || !around) return []

  const cut = sizes.filter(Boolean).length > 1 ? 2 : 0
  let drawn = 0
  return sizes.flatMap((size, index) => {
    if (!size) return []
    const share = size / total
    const dashoffset = r1(0 - drawn)
    drawn += around * share
    return { index, share, dasharray: `${r1(Math.max(0, around * share - cut))} ${r1(around)}`, dashoffset }
  })
}

export function topRoundedRect(x: number, y: number, width: number, height: number, radius: number): string {
  if (!clean(width) || !clean(height)) return ''
  const r = Math.max(0, Math.min(radius, width / 2, height))
  const left = r1(x)
  const right = r1(x + width)
  const top = r1(y)
  const bottom = r1(y + height)
  const shoulder = r1(y + r)
  const overLeft = `V${shoulder} Q${left},${top} ${r1(x + r)},${top}`
  const overRight = `H${r1(x + width - r)} Q${right},${top} ${right},${shoulder}`
  return `M${left},${bottom} ${overLeft} ${overRight} V${bottom} Z`
}

function rectPath(x: number, y: number, width: number, height: number): string {
  if (!clean(width) || !clean(height)) return ''
  return `M${r1(x)},${r1(y + height)} V${r1(y)} H${r1(x + width)} V${r1(y + height)} Z`
}

export function barSlots(count: number, width: number, left = 0, gapRatio = 0.3): BarSlot[] {
  if (!clean(count) || !clean(width)) return []
  const slot = width / count
  const bar = Math.max(1, slot * (1 - Math.min(0.9, clean(gapRatio))))
  return Array.from({ length: count }, (_, index) => {
    const cx = left + slot * (index + 0.5)
    return { x: cx - bar / 2, width: bar, cx }
  })
}

/** One bar from the bottom up, of which only the top piece is rounded. */
export function stackBar(
  values: readonly unknown[],
  max: number,
  slot: BarSlot,
  baselineY: number,
  plotHeight: number,
): StackPiece[] {
  if (!clean(max)) return []
  const sizes = values.map(clean)
  const topSeries = sizes.findLastIndex((size) => size > 0)
  let floor = baselineY
  return sizes.flatMap((size, series) => {
    const y = Math.max(baselineY - plotHeight, floor - (size / max) * plotHeight)
    const height = floor - y
    floor = y
    const path =
      series === topSeries ? topRoundedRect(slot.x, y, slot.width, height, 3) : rectPath(slot.x, y, slot.width, height)
    return path ? { series, path, y, height } : []
  })
}

/** 0 to 1. A little is still seen beside nothing. */
export function heatLevel(value: unknown, max: unknown): number {
  const share = fraction(value, max)
  return share && 0.12 + 0.88 * share
}

function at({ x, y }: Point): string {
  return `${r1(x)},${r1(y)}`
}
