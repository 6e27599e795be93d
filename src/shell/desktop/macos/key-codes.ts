/** Keys of macOS have numbers by their place on the keyboard. In each row the numbers follow the keys from the left. */
const ROWS: [keys: string, numbers: number[]][] = [
  ['1234567890', [18, 19, 20, 21, 23, 22, 26, 28, 25, 29]],
  ['QWERTYUIOP', [12, 13, 14, 15, 17, 16, 32, 34, 31, 35]],
  ['ASDFGHJKL', [0, 1, 2, 3, 5, 4, 38, 40, 37]],
  ['ZXCVBNM', [6, 7, 8, 9, 11, 45, 46]],
]
const FUNCTION_KEYS = [122, 120, 99, 118, 96, 97, 98, 100, 101, 109, 103, 111]

/** Knows letters, digits and the function keys. */
export function macKeyCode(key: string): number | null {
  if (/^F\d+$/.test(key)) return FUNCTION_KEYS[Number(key.slice(1)) - 1] ?? null
  const [keys, numbers] = ROWS.find(([row]) => row.includes(key.toUpperCase())) ?? ['', []]
  return numbers[keys.indexOf(key.toUpperCase())] ?? null
}
