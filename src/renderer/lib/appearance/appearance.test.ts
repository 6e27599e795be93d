/*
 * Tests the appearance helpers in a real page: parsing and storing looks, painting them, reading
 * colours, and labelling shortcuts and end times. The painting tests share the document's root
 * element, so what they set there is undone after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  applyLook,
  ariaShortcut,
  cssColorToRgb,
  currentLook,
  formatEndClock,
  parseLooks,
  readStoredLooks,
  shortcutLabel,
  storedLooksKey,
} from './index'

afterEach(() => {
  applyLook(null)
  document.documentElement.className = ''
  vi.restoreAllMocks()
})

// In the second row 'midnight' is a dark look on the light side, so light falls back to 'paper'
// while 'amber2' stays and the mode is dropped. 'graphite' alone on the light side leaves no
// usable side, hence null.
test.each([
  [{ light: 'cloud' }, { light: 'cloud', dark: 'graphite' }],
  [
    { light: 'midnight', dark: 'amber2', mode: 'dark' },
    { light: 'paper', dark: 'amber2' },
  ],
  [{ light: 'graphite' }, null],
  [['paper'], null],
  [null, null],
])('the pair %j reads as %j', (value, looks) => {
  expect(parseLooks(value)).toEqual(looks)
})

test('a damaged copy counts as none', () => {
  localStorage.setItem(storedLooksKey('mara'), '{"light":"oc')
  expect(readStoredLooks('mara')).toBeNull()
})

test('only a change between two looks crossfades, and the last change always stays', async () => {
  const crossfade = vi.spyOn(document, 'startViewTransition')
  applyLook('paper', true)
  // There was no look before 'paper', so it is put on at once and no crossfade starts.
  expect([currentLook(), crossfade.mock.calls.length]).toEqual(['paper', 0])

  applyLook('graphite', true)
  // The attribute changes inside the transition's callback, so the look can be read only after
  // waiting.
  await crossfade.mock.results[0]?.value.finished
  expect(currentLook()).toBe('graphite')

  // A pick that is undone before its crossfade has begun.
  applyLook('midnight', true)
  // The root still carries 'graphite' here, so this call returns early, but it has already cleared
  // the arriving look. The callback of the 'midnight' crossfade then finds nothing to put on.
  applyLook('graphite', true)
  await crossfade.mock.results[1]?.value.finished
  expect(currentLook()).toBe('graphite')

  applyLook(null, true)
  expect([currentLook(), crossfade.mock.calls.length]).toEqual([null, 2])
})

test('a control that fades its colours on hover has those of a new look at once', () => {
  const button = document.body.appendChild(document.createElement('button'))
  button.className = 'bg-card transition-colors'
  const colour = () => getComputedStyle(button).backgroundColor
  applyLook('paper')
  // Computed style during a fade would give a colour between the two looks, so an exact value
  // right after the change shows that no fade ran.
  expect(colour()).toBe('rgb(255, 255, 255)')
  applyLook('graphite')
  expect(colour()).toBe('rgb(20, 20, 23)')
  button.remove()
})

test('a window without a look has the colours of its theme, and a scope has its own in any window', () => {
  const scope = document.body.appendChild(document.createElement('div'))
  const pageColour = (element: Element) => getComputedStyle(element).getPropertyValue('--qv-bg').toLowerCase()
  expect(pageColour(scope)).toBe('#0b0b0d')
  document.documentElement.className = 'light-theme'
  expect(pageColour(scope)).toBe('#faf8f5')

  applyLook('midnight')
  expect(pageColour(scope)).toBe('#0b1220')
  applyLook('ocean')
  scope.dataset.lookScope = 'graphite'
  // The window is in 'ocean', yet the scope has the background of 'graphite'.
  expect(pageColour(scope)).toBe('#0b0b0d')
  scope.remove()
})

test('a colour is read as the browser paints it', () => {
  // An unknown colour leaves the sentinel in fillStyle and gives null. The sentinel itself,
  // '#010203', is still accepted as a colour.
  expect(['no colour', '', '#010203'].map(cssColorToRgb)).toEqual([null, null, [1, 2, 3]])
})

test('keys are named as the platform names them', () => {
  expect([shortcutLabel('K'), ariaShortcut('K')]).toEqual(['Ctrl K', 'Control+K'])
  expect([shortcutLabel('K', true), ariaShortcut('K', true)]).toEqual(['⌘K', 'Meta+K'])
})

test('an end on another day carries its weekday', () => {
  const at = (day: number, hour: number) => new Date(2026, 0, day, hour).getTime()
  expect(formatEndClock(at(1, 8), at(1, 9), 'de')).toBe('09:00')
  // 2 January 2026 is a Friday. The pattern uses \s because the space before AM may be a narrow
  // no-break one.
  expect(formatEndClock(at(1, 22), at(2, 0), 'no_such locale')).toMatch(/^Fri 12:00\sAM$/)
  expect(formatEndClock(Number.NaN, at(1, 23), 'de')).toBe('23:00')
  expect(formatEndClock(at(1, 22), Number.NaN, 'de')).toBe('')
})
