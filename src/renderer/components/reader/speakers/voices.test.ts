import { expect, test } from 'vitest'
import { findVoices } from './voices'

test('voices are named from every form of label, and an unknown speaker has no share', () => {
  const labels = ['Speaker A', '0:B', 'UNKNOWN', 'C', 'Maria', 'Speaker A']
  const segments = labels.map((speaker, start) => ({ speaker, start, end: start + 1, text: 'x' }))
  const speakers = Object.entries({ 'Speaker A': 'Ida', C: 'Speaker C' }).map(([label, displayName]) => ({
    id: label,
    label,
    displayName,
  }))
  const voices = findVoices({ segments, speakers }, (letters) => `Stem ${letters}`)
  expect([...voices.values()].map(({ name, initial, share }) => [name, initial, share])).toEqual([
    ['Ida', 'I', 0.4],
    ['Stem B', 'B', 0.2],
    ['Stem C', 'C', 0.2],
    ['Maria', 'M', 0.2],
  ])
})
