import { createReadStream, type ReadStream } from 'node:fs'
import { open, stat } from 'node:fs/promises'
import { sep } from 'node:path'
import { Readable } from 'node:stream'
import { AppError } from '@shared/errors'

/** Both ends included, as in HTTP. */
interface ByteRange {
  start: number
  end: number
}

const streams = new Set<ReadStream>()

/** Returns the streamed response to a media element's request for a file. Rejects when the file is missing. */
export async function fileRangeResponse(
  rangeHeader: string | null,
  filePath: string,
  headers: Record<string, string> = {},
): Promise<Response> {
  const { size } = await stat(filePath)
  const range = parseRange(rangeHeader, size)
  const respond = (status: number, body: ReadableStream | null, own: Record<string, string>) =>
    new Response(body, { status, headers: { ...headers, 'Accept-Ranges': 'bytes', ...own } })

  if (range === 'unsatisfiable') return respond(416, null, { 'Content-Range': `bytes */${size}` })
  if (range === 'whole') {
    // The end is given because the file may be a recording that still grows.
    const body = size > 0 ? streamOf(filePath, { start: 0, end: size - 1 }) : null
    return respond(200, body, { 'Content-Length': String(size) })
  }
  return respond(206, streamOf(filePath, range), {
    'Content-Range': `bytes ${range.start}-${range.end}/${size}`,
    'Content-Length': String(range.end - range.start + 1),
  })
}

/** The bytes from `start` up to but without `end`. Throws on a short read, so that a short part is never uploaded. */
export async function readFileRange(filePath: string, start: number, end: number): Promise<Buffer> {
  const bytes = Buffer.allocUnsafe(end - start)
  const file = await open(filePath, 'r')
  try {
    let done = 0
    while (done < bytes.length) {
      const { bytesRead } = await file.read(bytes, done, bytes.length - done, start + done)
      if (bytesRead === 0) {
        throw new AppError(
          'UPLOAD_RANGE_SHORT',
          `UPLOAD_RANGE_SHORT: read ${done} of ${bytes.length} bytes at ${start}`,
        )
      }
      done += bytesRead
    }
    return bytes
  } finally {
    await file.close()
  }
}

function parseRange(header: string | null, size: number): ByteRange | 'whole' | 'unsatisfiable' {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '')
  if (!match) return 'whole'
  const [, first, last] = match
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start <= end ? { start, end } : 'unsatisfiable'
}

/**
 * Call it before the folder is deleted. A player keeps its request for a long film open, also while it is paused, and until
 * that ends Windows deletes no folder and other systems don't get the room back.
 */
export function stopStreamsFrom(folder: string): void {
  for (const stream of streams) if (String(stream.path).startsWith(folder + sep)) stream.destroy()
}

function streamOf(filePath: string, range: ByteRange): ReadableStream {
  const stream = createReadStream(filePath, range)
  streams.add(stream)
  stream.once('close', () => streams.delete(stream))
  return Readable.toWeb(stream) as ReadableStream
}
