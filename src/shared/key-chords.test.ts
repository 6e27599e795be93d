import { expect, test } from 'vitest'
import { shortcutKey } from './key-chords'

test.each([
  ['K', 'KeyK', 'K'],
  ['л', 'KeyK', 'k'],
  // Greek, Hindi and Arabic keys that write something else than one letter.
  [';', 'KeyQ', 'q'],
  ['ि', 'KeyF', 'f'],
  ['لا', 'KeyB', 'b'],
  // Typed on a French keyboard, and a Turkish one.
  ['a', 'KeyQ', 'a'],
  [',', 'KeyM', ','],
  ['ı', 'KeyI', 'ı'],
  ['2', 'Numpad2', '2'],
  ['х', 'BracketLeft', 'х'],
])('%j at %s is the shortcut of %j', (key, code, shortcut) => {
  expect(shortcutKey({ key, code })).toBe(shortcut)
})
