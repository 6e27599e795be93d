import { expect, test } from 'vitest'
import { shortcutKey } from './key-chords'

test.each<[key: string, code: string, shortcut: string, keyCode?: number]>([
  ['K', 'KeyK', 'K'],
  ['л', 'KeyK', 'k'],
  // Greek, Hindi and Arabic keys that write something else than one letter.
  [';', 'KeyQ', 'q', 81],
  ['ि', 'KeyF', 'f'],
  ['لا', 'KeyB', 'b'],
  ['२', 'Digit2', '2'],
  // Typed on Dvorak keyboards for one hand, a French keyboard, and a Turkish one.
  [';', 'KeyQ', ';', 186],
  ['5', 'KeyQ', '5'],
  ['é', 'Digit2', 'é'],
  ['a', 'KeyQ', 'a'],
  [',', 'KeyM', ','],
  ['ı', 'KeyI', 'ı'],
  ['2', 'Numpad2', '2'],
  ['х', 'BracketLeft', 'х'],
])('%j at %s is the shortcut of %j', (key, code, shortcut, keyCode) => {
  expect(shortcutKey({ key, code, keyCode })).toBe(shortcut)
})
