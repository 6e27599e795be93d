import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import type { Context } from 'hono'

const READ_BYTES = 1024 * 1024

/** Streams a file, or the one range of it that the request names. Returns null when there is no such file. */
export async function sendFile(c: Context, path: string, type = 'application/octet-stream'): Promise<Response | null> {
  const stats = await stat(path).catch(() => null)
  if (!stats?.isFile()) return null
  const { size } = stats

  const [, first, last] = c.req.header('Range')?.match(/^bytes=(\d+)-(\d*)$/) ?? []
  const start = Number(first ?? 0)
  const end = Math.min(last ? Number(last) : size, size - 1)
  if (first && start > end) return c.body(null, 416, { 'Content-Range': `bytes */${size}` })

  const headers = { 'Content-Type': type, 'Content-Length': String(end - start + 1), 'Accept-Ranges': 'bytes' }
  if (first) c.header('Content-Range', `bytes ${start}-${end}/${size}`)
  const status = first ? 206 : 200
  if (size === 0 || c.req.method === 'HEAD') return c.body(null, status, headers)
  const stream = createReadStream(path, { start, end, highWaterMark: READ_BYTES })
  return c.body(Readable.toWeb(stream) as ReadableStream, status, headers)
}
