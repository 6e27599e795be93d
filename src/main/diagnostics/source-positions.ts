import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import { fileURLToPath } from 'node:url'

const BUNDLE_POSITION = /(file:\/\/\S{1,1000}?\.js):(\d+):(\d+)/g

const maps = new Map<string, SourceMap | null>()

/**
 * Replaces the bundle positions in a stack trace with source positions. A map is read when a trace first names its
 * bundle: Node's own `--enable-source-maps` would read all of them at every start.
 */
export function withSourcePositions(text: string): string {
  return text.replace(BUNDLE_POSITION, (position, bundleUrl: string, line: string, column: string) => {
    const entry = getSourceMap(bundleUrl)?.findEntry(Number(line) - 1, Number(column) - 1)
    if (!entry || !('originalSource' in entry)) return position
    return `${entry.originalSource}:${entry.originalLine + 1}:${entry.originalColumn + 1}`
  })
}

function getSourceMap(bundleUrl: string): SourceMap | null {
  if (!maps.has(bundleUrl)) maps.set(bundleUrl, readSourceMap(bundleUrl))
  return maps.get(bundleUrl) ?? null
}

function readSourceMap(bundleUrl: string): SourceMap | null {
  try {
    return new SourceMap(JSON.parse(readFileSync(`${fileURLToPath(bundleUrl)}.map`, 'utf8')))
  } catch {
    return null
  }
}
