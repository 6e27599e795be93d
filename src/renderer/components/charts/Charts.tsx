/** Small charts. Each is one image, described by its `label`; data and texts come from the caller. */

import { cn } from '@renderer/components/ui/cn'
import { type ComponentProps, type SVGProps, useId } from 'react'
import {
  areaPath,
  barSlots,
  clean,
  donutArcs,
  fraction,
  heatLevel,
  niceMax,
  type PlotBox,
  polar,
  ringDash,
  seriesPoints,
  smoothPath,
  stackBar,
  ticks,
  valueY,
} from './chart-math'
import { CHART, useChartWidth } from './drawing'

/**
 * The drawings inside are hidden from assistive technology, so this label is all that a screen
 * reader gets.
 */
interface FrameProps extends ComponentProps<'div'> {
  /** What the chart shows, in words. Without it the chart is decoration. */
  label?: string
}

/**
 * Makes the label mandatory; `SparklineProps` loosens that again.
 */
type ChartProps = Omit<FrameProps, 'children' | 'color' | 'label'> & { label: string }

/**
 * Gaps are allowed: null and undefined pass through `clean` and are drawn as zero.
 */
type Values = readonly (number | null | undefined)[]

/**
 * With a label the box is announced as one image, without one it is hidden. The remaining props
 * are spread last and so win over the role set here.
 */
function Frame({ label, className, ...props }: FrameProps) {
  const role = label === undefined ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label }
  return <div {...role} className={cn('min-w-0', className)} {...props} />
}

/** Time runs in the direction of the language, so what shows days is mirrored with it. */
function Timeline({ width, height, ...props }: SVGProps<SVGSVGElement> & { width: number; height: number }) {
  // The viewBox takes the width and height it is given, so charts can lay out in the width they
  // measured.
  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${width} ${height}`}
      height={height}
      className="block w-full overflow-visible rtl:-scale-x-100"
      {...props}
    />
  )
}

/**
 * Mirrors the text a second time in right-to-left languages, or its letters would appear reversed
 * inside the mirrored `Timeline`. The fill-box makes it turn about its own centre and so stay in
 * place.
 */
function TimelineText({ className, ...props }: SVGProps<SVGTextElement>) {
  return (
    <text
      textAnchor="middle"
      className={cn('origin-center text-note [transform-box:fill-box] rtl:-scale-x-100', className)}
      {...props}
    />
  )
}

interface AreaSplineProps extends ChartProps {
  /** One per day. */
  values: Values
  /** More than there are values leaves room for the days still to come. */
  slots?: number
  height?: number
}

/**
 * Values become points in the plot box, and the same points feed the area, the line and the dot,
 * so the three always meet.
 */
export function AreaSpline({ values, slots, height = 150, ...props }: AreaSplineProps) {
  const { width, ref } = useChartWidth()
  // The dot reaches 4.5 plus half its stroke, 5.5 in all, which fits the side margins of 6 and the
  // top margin of 8.
  const box: PlotBox = { width, height, left: 6, right: 6, top: 8, bottom: 2 }
  // A largest value of 7 gives an axis up to 10 and lines at 0, 5 and 10. With nothing but zeros
  // the axis ends at 1.
  const max = niceMax(values)
  const points = seriesPoints(values, max, box, slots)
  // The last value given, not the last slot. An empty list has none, and then no dot is drawn.
  const today = points.at(-1)
  return (
    <Frame ref={ref} {...props}>
      <Timeline width={width} height={height}>
        {ticks(max, 2).map((tick) => (
          <line
            key={tick}
            x1={0}
            x2={width}
            y1={valueY(tick, max, box)}
            y2={valueY(tick, max, box)}
            stroke={tick ? CHART.grid : CHART.baseline}
          />
        ))}
        <path d={areaPath(points, box)} fill={CHART.accent} fillOpacity={0.12} />
        <path d={smoothPath(points)} fill="none" stroke={CHART.accent} strokeWidth={2} strokeLinecap="round" />
        {today && <circle cx={today.x} cy={today.y} r={4.5} fill={CHART.accent} stroke={CHART.cut} strokeWidth={2} />}
      </Timeline>
    </Frame>
  )
}

/**
 * Here the label may be left out, which makes the sparkline decoration.
 */
interface SparklineProps extends Omit<ChartProps, 'label'> {
  values: Values
  label?: string
}

const SPARKLINE_HEIGHT = 28

export function Sparkline({ values, ...props }: SparklineProps) {
  const { width, ref } = useChartWidth(96)
  // Margins of at least 1 hold half of the 1.5 stroke. No slots are passed, so the values span the
  // full width.
  const box: PlotBox = { width, height: SPARKLINE_HEIGHT, left: 1, right: 1, top: 2, bottom: 1 }
  const points = seriesPoints(values, niceMax(values), box)
  return (
    <Frame ref={ref} {...props}>
      <Timeline width={width} height={SPARKLINE_HEIGHT}>
        <path d={areaPath(points, box)} fill={CHART.accent} fillOpacity={0.14} />
        <path d={smoothPath(points)} fill="none" stroke={CHART.accent} strokeWidth={1.5} strokeLinecap="round" />
      </Timeline>
    </Frame>
  )
}

interface RoundProps extends ChartProps {
  /** In the middle. */
  centerValue?: string
  centerCaption?: string
  /** The largest width, in px; a narrower container shrinks it. */
  size?: number
}

/**
 * 30 used of 120 fills a quarter. More than the total fills the ring and no more, and a total of
 * zero leaves it empty.
 */
interface RingProps extends RoundProps {
  used: number
  total: number
  /** A tick across the ring, 0 to 1. */
  marker?: number
}

/**
 * Units of the viewBox, which scale with the container; `Ring` also takes the number as its
 * default largest width in px.
 */
const RING_UNITS = 140
const RING_THICKNESS = 12

/**
 * Draws track, arc, marker and text over one another. The arc is a dashed circle turned back by 90
 * degrees, because a circle's stroke starts at three o'clock.
 */
export function Ring(props: RingProps) {
  const { used, total, marker, size = RING_UNITS, centerValue, centerCaption, style, ...frame } = props
  // Several rings may share a page, and with a common id their `url(#…)` would point to the same
  // gradient.
  const gradient = useId()
  const centre = RING_UNITS / 2
  // 70 − 6 − 2 = 62, so the band ends at 68 and leaves 2 units for the marker to stand out.
  const radius = centre - RING_THICKNESS / 2 - 2
  const share = fraction(used, total)
  // A marker of 1.3 is held at 1, and NaN draws none. Zero is a real position at twelve o'clock,
  // hence the later test against null.
  const tick = marker !== undefined && Number.isFinite(marker) ? Math.min(1, Math.max(0, marker)) : null
  // The marker runs from radius 54 to 70, 2 units past the band on either side. The 0 stands in
  // when there is no tick, and then nothing is drawn from it.
  const inner = polar(centre, radius - RING_THICKNESS / 2 - 2, tick ?? 0)
  const outer = polar(centre, radius + RING_THICKNESS / 2 + 2, tick ?? 0)
  return (
    <Frame style={{ maxWidth: size, ...style }} {...frame}>
      <svg aria-hidden viewBox={`0 0 ${RING_UNITS} ${RING_UNITS}`} className="block w-full">
        <linearGradient id={gradient}>
          <stop offset="0" stopColor={CHART.accent} stopOpacity={0.7} />
          <stop offset="1" stopColor={CHART.accent} />
        </linearGradient>
        <circle cx={centre} cy={centre} r={radius} fill="none" stroke={CHART.track} strokeWidth={RING_THICKNESS} />
        {share > 0 && (
          <circle
            data-arc
            cx={centre}
            cy={centre}
            r={radius}
            fill="none"
            stroke={`url(#${gradient})`}
            strokeWidth={RING_THICKNESS}
            strokeDasharray={ringDash(share, radius)}
            transform={`rotate(-90 ${centre} ${centre})`}
          />
        )}
        {tick !== null && (
          <line
            data-marker
            x1={inner.x}
            y1={inner.y}
            x2={outer.x}
            y2={outer.y}
            stroke={CHART.text}
            strokeWidth={2}
            strokeLinecap="round"
          />
        )}
        <Middle units={RING_UNITS} value={centerValue} caption={centerCaption} />
      </svg>
    </Frame>
  )
}

interface DonutProps extends RoundProps {
  /**
   * Drawn clockwise from twelve o'clock in this order.
   */
  segments: readonly { value: number; color: string }[]
}

const DONUT_UNITS = 120
const DONUT_THICKNESS = 14

export function Donut(props: DonutProps) {
  const { segments, size = DONUT_UNITS, centerValue, centerCaption, style, ...frame } = props
  const centre = DONUT_UNITS / 2
  // 60 − 7 = 53, so the outer edge of the band meets the edge of the viewBox.
  const radius = centre - DONUT_THICKNESS / 2
  const ring = { cx: centre, cy: centre, r: radius, fill: 'none', strokeWidth: DONUT_THICKNESS }
  // Zero values yield no arc, but the others keep their index, by which the colour is looked up.
  // Values 3, 0 and 1 give arcs 0 and 2 with shares of 0.75 and 0.25, each shortened by 2 units
  // for the gap.
  const arcs = donutArcs(
    segments.map(({ value }) => value),
    radius,
  )
  return (
    <Frame style={{ maxWidth: size, ...style }} {...frame}>
      <svg aria-hidden viewBox={`0 0 ${DONUT_UNITS} ${DONUT_UNITS}`} className="block w-full">
        <circle {...ring} stroke={CHART.track} />
        <g transform={`rotate(-90 ${centre} ${centre})`}>
          {arcs.map(({ index, dasharray, dashoffset }) => (
            <circle
              key={index}
              data-arc
              {...ring}
              stroke={segments[index]?.color}
              strokeDasharray={dasharray}
              strokeDashoffset={dashoffset}
            />
          ))}
        </g>
        <Middle units={DONUT_UNITS} value={centerValue} caption={centerCaption} />
      </svg>
    </Frame>
  )
}

/**
 * Sizes are in viewBox units, so the text shrinks with the ring. In a ring with its centre at 70,
 * a value alone sits at 77; with a caption it moves up to 72 and the caption goes to 87.
 */
function Middle({ units, value, caption }: { units: number; value?: string; caption?: string }) {
  const centre = units / 2
  return (
    <g textAnchor="middle">
      {value && (
        <text x={centre} y={caption ? centre + 2 : centre + 7} fontSize={20} fontWeight={700} fill={CHART.text}>
          {value}
        </text>
      )}
      {caption && (
        <text x={centre} y={value ? centre + 17 : centre + 4} fontSize={11} fill={CHART.muted}>
          {caption}
        </text>
      )}
    </g>
  )
}

interface StackedBarsProps extends ChartProps {
  /** Per bar its value in each series, from the bottom up; null is a day still to come. */
  bars: readonly (Values | null)[]
  /** A colour per series. */
  series: readonly string[]
  /** Under the bars, by index. */
  labels?: Readonly<Record<number, string>>
  /** Over the bars. */
  notes?: readonly { index: number; text: string; strong?: boolean }[]
  /** The bar that is today. */
  highlightIndex?: number
  /**
   * Fixes the top of the axis. Missing or zero, it is derived from the highest bar.
   */
  max?: number
}

const BARS_HEIGHT = 96

/**
 * Notes and bars are placed from the same slots, totals and axis, so a note stays just above its
 * bar.
 */
export function StackedBars(props: StackedBarsProps) {
  const { bars, series, labels = {}, notes = [], highlightIndex, max, ...frame } = props
  const { width, ref } = useChartWidth()
  // Room is taken from the fixed height only where there is text: with notes and labels the bars
  // run from 76 up to 18, which is 58 px.
  const top = notes.length > 0 ? 18 : 0
  const baseline = BARS_HEIGHT - (Object.keys(labels).length > 0 ? 20 : 0)
  const totals = bars.map((bar) => (bar ?? []).reduce<number>((sum, value) => sum + clean(value), 0))
  // Totals of 4 and 12 give an axis up to 25.
  const axisTop = clean(max) || niceMax(totals)
  // Seven bars in 350 px get slots of 50 and are 29 wide. Without a width there are no slots, and
  // nothing is drawn.
  const slots = barSlots(bars.length, width, 0, 0.42)
  // A total of 12 on an axis of 25 stands 27.8 px high. `fraction` stops at 1, as the bars stop at
  // the top of the plot.
  const heightOf = (index: number) => fraction(totals[index], axisTop) * (baseline - top)
  return (
    <Frame ref={ref} {...frame}>
      <Timeline width={width} height={BARS_HEIGHT}>
        {slots.map((slot, index) => {
          // Null draws a low stub for a day to come, whereas a bar of zeros draws nothing.
          const bar = bars[index]
          const isToday = index === highlightIndex
          return (
            <g key={slot.cx}>
              {bar ? (
                stackBar(bar, axisTop, slot, baseline, baseline - top).map((piece) => (
                  <path
                    key={piece.series}
                    data-series={piece.series}
                    d={piece.path}
                    fill={series[piece.series] ?? CHART.baseline}
                  />
                ))
              ) : (
                <rect
                  data-future
                  x={slot.x}
                  y={baseline - 3}
                  width={slot.width}
                  height={3}
                  rx={1.5}
                  fill={CHART.track}
                />
              )}
              {labels[index] && (
                <TimelineText
                  x={slot.cx}
                  y={BARS_HEIGHT - 4}
                  fontWeight={isToday ? 700 : undefined}
                  fill={isToday ? CHART.text : CHART.muted}
                >
                  {labels[index]}
                </TimelineText>
              )}
            </g>
          )
        })}
        {notes.map(
          ({ index, text, strong }) =>
            slots[index] && (
              <TimelineText
                key={index}
                x={slots[index].cx}
                y={baseline - heightOf(index) - 6}
                fontWeight={strong ? 700 : undefined}
                fill={strong ? CHART.text : CHART.muted}
              >
                {text}
              </TimelineText>
            ),
        )}
      </Timeline>
    </Frame>
  )
}

interface HeatStripProps extends ChartProps {
  /** One per day; null is a day still to come. */
  values: readonly (number | null)[]
  /** Today. */
  highlightIndex?: number
}

/**
 * In px, with the 1 px inset above and below each cell included.
 */
const STRIP_HEIGHT = 16
const STRIP_GAP = 3

export function HeatStrip({ values, highlightIndex, ...frame }: HeatStripProps) {
  const { width, ref } = useChartWidth()
  // The leading 0 keeps an empty list from giving -Infinity.
  const strongest = Math.max(0, ...values.map(clean))
  // Seven days in 298 px: 18 go to the gaps, and 40 are left for each cell.
  const cellWidth = Math.max(1, (width - STRIP_GAP * (values.length - 1)) / values.length)
  return (
    <Frame ref={ref} {...frame}>
      <Timeline width={width} height={STRIP_HEIGHT}>
        {values.map((value, index) => {
          // Zero and null must stay apart: zero is a filled cell in the track colour, null an
          // outline. Half of the strongest value gives 0.56.
          const level = value === null ? null : heatLevel(value, strongest)
          // The inset of 1 on every side holds half of the 1.5 outline around today.
          const cell = {
            x: index * (cellWidth + STRIP_GAP) + 1,
            y: 1,
            width: Math.max(1, cellWidth - 2),
            height: STRIP_HEIGHT - 2,
          }
          // Today's outline comes last, so that it lies over the fill. A level of 0 would make the
          // track invisible, so its opacity falls back to 1.
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its day
            <g key={index} data-level={level === null ? 'future' : Math.round(level * 100) / 100}>
              {level === null ? (
                <rect {...cell} rx={3} fill="none" stroke={CHART.grid} />
              ) : (
                <rect {...cell} rx={3} fill={level ? CHART.accent : CHART.track} fillOpacity={level || 1} />
              )}
              {index === highlightIndex && (
                <rect data-today {...cell} rx={3} fill="none" stroke={CHART.text} strokeWidth={1.5} />
              )}
            </g>
          )
        })}
      </Timeline>
    </Frame>
  )
}
