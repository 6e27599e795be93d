import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

interface SourceMap {
  sources: string[]
  /** `;` ends a line of the bundle, and `,` a mapping in it. */
  mappings: string
}

const BUNDLE_POSITION = /(file:\/\/\S{1,1000}?\.js):(\d+):(\d+)/g
const DIGITS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'
const COMMA = 44
const SEMICOLON = 59
const DIGIT_BY_CHAR_CODE = Int8Array.from({ length: 128 }, (_, code) => DIGITS.indexOf(String.fromCharCode(code)))

const maps = new Map<string, SourceMap | null>()

/**
 * Replaces the bundle positions in a stack trace with source positions. A map is read when a trace first names its
 * bundle: Node's own `--enable-source-maps` would read all of them at every start.
 */
export function withSourcePositions(text: string): string {
  return text.replace(BUNDLE_POSITION, (position, bundleUrl: string, line: string, column: string) => {
    const map = getSourceMap(bundleUrl)
    return (map && findSource(map, Number(line) - 1, Number(column) - 1)) ?? position
  })
}

function getSourceMap(bundleUrl: string): SourceMap | null {
  if (!maps.has(bundleUrl)) maps.set(bundleUrl, readSourceMap(bundleUrl))
  return maps.get(bundleUrl) ?? null
}

function readSourceMap(bundleUrl: string): SourceMap | null {
  try {
    const { sources, mappings } = JSON.parse(readFileSync(`${fileURLToPath(bundleUrl)}.map`, 'utf8'))
    return { sources, mappings: `${mappings};` }
  } catch {
    return null
  }
}

/**
 * Reads the mappings up to the position, in a few milliseconds. Node's `SourceMap` first lists them all: for our largest
 * bundle the main process would stand still for 200 ms, and keep 23 MB.
 */
function findSource({ sources, mappings }: SourceMap, line: number, column: number): string | null {
  // Each number of a mapping counts from the one before it: column in the bundle, source, line and column there, name.
  const numbers: [number, number, number, number, number] = [0, 0, 0, 0, 0]
  let found: string | null = null
  let [bundleLine, count, value, bits] = [0, 0, 0, 0]
  for (let at = 0; at < mappings.length; at++) {
    const code = mappings.charCodeAt(at)
    if (code === COMMA || code === SEMICOLON) {
      if (bundleLine === line && count > 0) {
        const [start, source, sourceLine, sourceColumn] = numbers
        if (start > column) break
        found = count > 1 ? `${sources[source]}:${sourceLine + 1}:${sourceColumn + 1}` : null
      }
      count = 0
      if (code === COMMA) continue
      if (bundleLine++ === line) break
      numbers[0] = 0
    } else {
      const digit = DIGIT_BY_CHAR_CODE[code] ?? 0
      value += (digit & 31) << bits
      bits += 5
      if (digit & 32) continue
      numbers[count] = (numbers[count] ?? 0) + (value & 1 ? -(value >> 1) : value >> 1)
      count++
      value = bits = 0
    }
  }
  return found
}
