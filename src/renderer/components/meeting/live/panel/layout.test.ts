import { expect, test } from 'vitest'
import {
  clampLivePanelWidth,
  livePanelWide,
  liveThreeColumns,
  liveThreeColumnWidths,
  parseLivePanelLayout,
} from './layout'

test.each([
  [null, null],
  ['{', null],
  ['3', null],
  ['{"mode":"other","width":-4,"split":0.9}', { mode: 'tabs', width: null, split: 0.8 }],
  ['{"mode":"split","width":400,"split":"x"}', { mode: 'split', width: 400, split: null }],
])('the stored layout %s', (text, layout) => {
  expect(parseLivePanelLayout(text)).toEqual(layout)
})

test('the panel leaves the transcript its room, and keeps its own first', () => {
  expect([clampLivePanelWidth(9999, 1000), clampLivePanelWidth(10, 1000), clampLivePanelWidth(500, 500)]).toEqual([
    640, 320, 320,
  ])
})

test('the columns by width', () => {
  expect([livePanelWide(1119), livePanelWide(1120), liveThreeColumns(2199), liveThreeColumns(2200)]).toEqual([
    false,
    true,
    false,
    true,
  ])
  expect(liveThreeColumnWidths(2200)).toEqual({ transcript: 908, notes: 606, ask: 606 })
  expect(liveThreeColumnWidths(4000)).toEqual({ transcript: 1200, notes: 800, ask: 800 })
})
