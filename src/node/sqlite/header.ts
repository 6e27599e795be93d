/**
 * The fields of SQLite's file header that have the same value in every database of ours. SQLite does not report a
 * wrong one as corruption: it opens the file read-only, or calls its format unsupported.
 *
 * Closing a file releases every lock that the process holds on it, so call these only while no connection is open.
 */
import { closeSync, openSync, readSync, statSync, writeSync } from 'node:fs'

export const HEADER_BYTES = 100
const PAGE_BYTES = 4096
const PAGE_COUNT_OFFSET = 28
const SCHEMA_COOKIE_OFFSET = 40

interface Field {
  name: string
  offset: number
  bytes: number[]
  /** Also valid: what the field holds in a file without tables, or without a write-ahead log. */
  alternative?: number[]
}

const FIELDS: Field[] = [
  { name: 'signature', offset: 0, bytes: [...Buffer.from('SQLite format 3\0')] },
  { name: 'page size', offset: 16, bytes: [PAGE_BYTES >> 8, 0] },
  { name: 'file format', offset: 18, bytes: [2, 2], alternative: [1, 1] },
  { name: 'page layout', offset: 20, bytes: [0, 64, 32, 32] },
  { name: 'schema format', offset: 44, bytes: [0, 0, 0, 4], alternative: [0, 0, 0, 0] },
  { name: 'auto-vacuum root', offset: 52, bytes: [0, 0, 0, 0] },
  { name: 'text encoding', offset: 56, bytes: [0, 0, 0, 1], alternative: [0, 0, 0, 0] },
  { name: 'incremental vacuum flag', offset: 64, bytes: [0, 0, 0, 0] },
]

/** Returns what is wrong, or null. A file that does not exist is not damaged. */
export function findHeaderDamage(path: string): string | null {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (!stats?.isFile()) return null
  if (stats.size < HEADER_BYTES) return `the file has only ${stats.size} bytes`
  const header = readHeader(path)
  const hasTables = header.readUInt32BE(SCHEMA_COOKIE_OFFSET) > 0
  const wrong = FIELDS.find(({ offset, bytes, alternative }) => {
    const holds = (value: number[]) => value.every((byte, index) => header[offset + index] === byte)
    const mayDiffer = offset < SCHEMA_COOKIE_OFFSET || !hasTables
    return !holds(bytes) && !(alternative && mayDiffer && holds(alternative))
  })
  return wrong ? `the header has a wrong ${wrong.name}` : null
}

/** SQLite does not read past the number of pages that the header gives. */
export function hasPagesBeyondCount(path: string): boolean {
  return readHeader(path).readUInt32BE(PAGE_COUNT_OFFSET) < Math.floor(statSync(path).size / PAGE_BYTES)
}

export function isShorterThanCount(path: string): boolean {
  return readHeader(path).readUInt32BE(PAGE_COUNT_OFFSET) * PAGE_BYTES > statSync(path).size
}

/** Only ever for a working copy: the damaged file itself is kept as it was found. */
export function repairHeader(path: string): void {
  const header = readHeader(path)
  for (const { offset, bytes } of FIELDS) header.set(bytes, offset)
  // With a count of zero, SQLite takes the number of pages from the size of the file.
  header.writeUInt32BE(0, PAGE_COUNT_OFFSET)
  withFile(path, 'r+', (file) => writeSync(file, header, 0, HEADER_BYTES, 0))
}

function readHeader(path: string): Buffer {
  const header = Buffer.alloc(HEADER_BYTES)
  withFile(path, 'r', (file) => readSync(file, header, 0, HEADER_BYTES, 0))
  return header
}

function withFile(path: string, flags: string, use: (file: number) => void): void {
  const file = openSync(path, flags)
  try {
    use(file)
  } finally {
    closeSync(file)
  }
}
