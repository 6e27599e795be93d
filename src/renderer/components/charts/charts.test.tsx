import { render } from '@test/pages/render'
import type { ReactElement } from 'react'
import { describe, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { AreaSpline, Donut, HeatStrip, Ring, Sparkline, StackedBars } from './Charts'
import {
  areaPath,
  barSlots,
  donutArcs,
  heatLevel,
  monotoneTangents,
  niceMax,
  seriesPoints,
  smoothPath,
  stackBar,
  ticks,
  topRoundedRect,
} from './chart-math'

const BOX = { width: 660, height: 150, left: 20, right: 0, top: 0, bottom: 0 }

describe('geometry', () => {
  test.each([
    { values: [3.8, 2.5, 1], max: 5 },
    { values: [228, 150], max: 250 },
    { values: [1439, 3500], max: 5000 },
    { values: [0.4], max: 1 },
    { values: [0, null, Number.NaN], max: 1 },
    { values: [], floor: 60, max: 100 },
  ])('an axis for $values ends at $max', ({ values, floor, max }) => {
    expect(niceMax(values, floor)).toBe(max)
  })

  test('an axis without a length has one tick', () => {
    expect(ticks(4, 4)).toEqual([0, 1, 2, 3, 4])
    expect([0, Number.NaN, Number.POSITIVE_INFINITY].map((max) => ticks(max))).toEqual([[0], [0], [0]])
  })

  test('points leave room for the days still to come, and bad values lie at the bottom', () => {
    const at = (...args: Parameters<typeof seriesPoints>) => seriesPoints(...args).map(({ x, y }) => [x, y])
    expect(at([0, 2, 4], 4, BOX)).toEqual([
      [20, 150],
      [340, 75],
      [660, 0],
    ])
    expect(at([1, 1], 2, BOX, 5).map(([x]) => x)).toEqual([20, 180])
    expect(at([3], 4, BOX)).toEqual([[340, 37.5]])
    expect(at([Number.NaN, null, -3, 9], 4, BOX).map(([, y]) => y)).toEqual([150, 150, 150, 0])
  })

  test('a curve never swings beyond its points', () => {
    const points = [
      { x: 0, y: 0 },
      { x: 1, y: 1 },
      { x: 2, y: 1 },
      { x: 3, y: 0 },
    ]
    expect(monotoneTangents(points)).toEqual([1, 0, 0, -1])
    const steep = [
      { x: 0, y: 0 },
      { x: 1, y: 1 },
      { x: 2, y: 101 },
    ]
    expect(monotoneTangents(steep)[1]).toBeLessThanOrEqual(3)
    expect(
      smoothPath([
        { x: 0, y: 0 },
        { x: 3, y: 3 },
      ]),
    ).toBe('M0,0 C1,1 2,2 3,3')
    expect([smoothPath([]), areaPath([], BOX), smoothPath([{ x: 1, y: 2 }])]).toEqual(['', '', 'M1,2'])
  })

  test('the arcs of a donut follow each other, and a single one is a full ring', () => {
    expect(donutArcs([3, 0, 1], 50)).toEqual([
      { index: 0, share: 0.75, dasharray: '233.6 314.2', dashoffset: 0 },
      { index: 2, share: 0.25, dasharray: '76.5 314.2', dashoffset: -235.6 },
    ])
    expect(donutArcs([4, null], 50)).toMatchObject([{ dasharray: '314.2 314.2' }])
    expect([donutArcs([0], 50), donutArcs([1], 0)]).toEqual([[], []])
  })

  test('bars stand in the middle of their slots, with only the top rounded', () => {
    expect(barSlots(4, 400, 0, 0.5).map(({ x, width }) => [x, width])).toEqual([
      [25, 50],
      [125, 50],
      [225, 50],
      [325, 50],
    ])
    expect([barSlots(0, 400), barSlots(3, 0)]).toEqual([[], []])
    expect(topRoundedRect(0, 0, 10, 20, 3)).toBe('M0,20 V3 Q0,0 3,0 H7 Q10,0 10,3 V20 Z')
    expect(topRoundedRect(0, 0, 4, 1, 3)).toBe('M0,1 V1 Q0,0 1,0 H3 Q4,0 4,1 V1 Z')
    expect(topRoundedRect(0, 0, 4, 0, 3)).toBe('')

    const slot = { x: 0, width: 10, cx: 5 }
    const pieces = stackBar([50, 0, 25, 25], 100, slot, 100, 100)
    expect(pieces.map(({ series, y, height, path }) => [series, y, height, path.includes('Q')])).toEqual([
      [0, 50, 50, false],
      [2, 25, 25, false],
      [3, 0, 25, true],
    ])
    expect(Math.min(...stackBar([80, 80], 100, slot, 100, 100).map(({ y }) => y))).toBe(0)
    expect([stackBar([], 100, slot, 100, 100), stackBar([5], 0, slot, 100, 100)]).toEqual([[], []])
  })

  test('a little heat is seen beside none', () => {
    const levels = [heatLevel(228, 228), heatLevel(1, 228), heatLevel(0, 228), heatLevel(5, 0), heatLevel(500, 228)]
    expect(levels).toEqual([1, 0.12 + 0.88 / 228, 0, 0, 1])
  })
})

const count = (container: Element, selector: string) => container.querySelectorAll(selector).length

describe('charts', () => {
  const bad = [Number.NaN, null, -3, Number.POSITIVE_INFINITY]
  test.each<[string, ReactElement]>([
    ['area', <AreaSpline key="" label="Week" values={[]} />],
    ['area of bad values', <AreaSpline key="" label="Week" values={bad} />],
    ['sparkline', <Sparkline key="" label="Week" values={[]} />],
    ['sparkline of one zero', <Sparkline key="" label="Week" values={[0]} />],
    ['ring', <Ring key="" label="Week" used={0} total={0} marker={Number.NaN} />],
    ['bars', <StackedBars key="" label="Week" bars={[]} series={[]} />],
    ['bars of bad values', <StackedBars key="" label="Week" bars={[bad]} series={[]} max={0} />],
    ['donut', <Donut key="" label="Week" segments={[]} />],
    ['strip', <HeatStrip key="" label="Week" values={[]} />],
  ])('%s without data is one valid, labelled image', async (_, chart) => {
    const { container } = render(chart)
    await expect.element(page.getByRole('img')).toHaveAccessibleName('Week')
    expect(container.innerHTML).not.toMatch(/NaN|undefined|Infinity/)
  })

  test('a ring shows what is used and the mark, and no arc for nothing', () => {
    const { container, rerender } = render(
      <Ring label="Minutes" used={1439} total={3500} marker={0.47} centerValue="1,439" centerCaption="of 3,500" />,
    )
    expect([count(container, '[data-arc]'), count(container, '[data-marker]')]).toEqual([1, 1])
    expect(container.textContent).toBe('1,439of 3,500')
    for (const [used, total] of [
      [0, 3500],
      [10, 0],
    ] as const) {
      rerender(<Ring label="Minutes" used={used} total={total} />)
      expect(count(container, '[data-arc]')).toBe(0)
    }
  })

  test('a sparkline without a label is decoration', () => {
    const { container } = render(<Sparkline values={[40, 0, 0, 90, 60, 40, 61]} />)
    expect(container.firstElementChild?.ariaHidden).toBe('true')
    expect(count(container, 'path')).toBe(2)
  })

  test('bars show days to come, notes and today', () => {
    const { container } = render(
      <StackedBars
        label="Week"
        bars={[[60, 20, 0, 5], [100, 0, 30, 0], null, null]}
        series={['red', 'green', 'blue', 'grey']}
        labels={{ 0: 'M', 1: 'T' }}
        notes={[{ index: 1, text: '130', strong: true }]}
        highlightIndex={1}
      />,
    )
    expect([count(container, '[data-series]'), count(container, '[data-future]')]).toEqual([5, 2])
    const texts = [...container.querySelectorAll('text')].map((text) => [
      text.textContent,
      text.getAttribute('font-weight'),
    ])
    expect(texts).toEqual([
      ['M', null],
      ['T', '700'],
      ['130', '700'],
    ])
  })

  test('a donut has an arc for each part, and a strip a cell for each day', () => {
    const segments = [1046, 232, 0, 76].map((value) => ({ value, color: 'red' }))
    const donut = render(<Donut label="Kinds" segments={segments} centerValue="1,354" />)
    expect(count(donut.container, '[data-arc]')).toBe(3)
    expect(donut.container.textContent).toBe('1,354')

    const strip = render(<HeatStrip label="Days" values={[228, 0, 114, null, null]} highlightIndex={2} />)
    const levels = [...strip.container.querySelectorAll<SVGElement>('[data-level]')].map(({ dataset }) => dataset.level)
    expect(levels).toEqual(['1', '0', '0.56', 'future', 'future'])
    expect(count(strip.container, '[data-today]')).toBe(1)
  })
})
