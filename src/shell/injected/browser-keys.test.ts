/*
 * Checks which key presses count as browser commands, one table row for each. The Russian rows
 * have a Cyrillic `key`, so the Latin letter can come only from `code`. The French row is the
 * reverse: Z sits where `code` says W, and the typed letter must win, or undo would be taken for a
 * browser command.
 */
import { expect, test } from 'vitest'
import { isBrowserKey } from './browser-keys'

test.each([
  { name: 'copy on a Russian layout', keys: { key: 'с', code: 'KeyC', ctrlKey: true }, isMac: false, expected: false },
  { name: 'print on a Russian layout', keys: { key: 'з', code: 'KeyP', ctrlKey: true }, isMac: false, expected: true },
  { name: 'undo on a French layout', keys: { key: 'z', code: 'KeyW', ctrlKey: true }, isMac: false, expected: false },
  { name: 'AltGr for @', keys: { key: '@', ctrlKey: true, altKey: true }, isMac: false, expected: false },
  { name: 'the inspector', keys: { key: 'C', ctrlKey: true, shiftKey: true }, isMac: false, expected: true },
  { name: 'a word back on macOS', keys: { key: 'ArrowLeft', altKey: true }, isMac: true, expected: false },
  { name: 'the line end on macOS', keys: { key: 'e', ctrlKey: true }, isMac: true, expected: false },
  { name: 'a new tab on macOS', keys: { key: 't', metaKey: true }, isMac: true, expected: true },
])('$name', ({ keys, isMac, expected }) => {
  // A row names only what matters to it; spread last, its values replace these defaults.
  const released = { code: '', ctrlKey: false, metaKey: false, altKey: false, shiftKey: false }
  expect(isBrowserKey({ ...released, ...keys }, isMac)).toBe(expected)
})
