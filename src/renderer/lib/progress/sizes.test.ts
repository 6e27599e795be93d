/*
 * Checks where sizes change unit and how they are rounded.
 */
import { expect, test } from 'vitest'
import { formatBytes, formatMegabytes, formatModelSize } from './sizes'

test('sizes change their unit at 1,024 and print no trailing zero', () => {
  expect([-5, 1023, 1536, 5 * 2 ** 30 + 1].map((bytes) => formatBytes(bytes, 2))).toEqual([
    '0 B',
    '1,023 B',
    '1.5 KB',
    '5 GB',
  ])
  // The unit is chosen before rounding, so 1023.6 still prints as megabytes.
  expect([1023.6, 1536].map(formatMegabytes)).toEqual(['1,024 MB', '1.5 GB'])
  expect([100, 1_610_612_736].map(formatModelSize)).toEqual(['1 MB', '1.5 GB'])
})
