/*
 * Checks that a range header picks the right status, headers and bytes of a file, that a direct
 * read returns exactly the bytes asked for or rejects, and that streams from a folder can be cut
 * off while they are being read. The files are written to temporary folders.
 */
import { writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { fileRangeResponse, readFileRange, stopStreamsFrom } from './ranges'

const DIGITS = '0123456789'

function fileOf(content: string): string {
  const path = join(temporaryFolder(), 'sound.wav')
  writeFileSync(path, content)
  return path
}

// Several ranges in one header bring the whole file with 200. An end past the file is cut to its
// last byte, `-4` means the last four bytes, and a range that covers no byte brings 416 with the
// size alone.
test.each([
  { range: null, status: 200, contentRange: null, body: DIGITS },
  { range: 'bytes=0-1,5-9', status: 200, contentRange: null, body: DIGITS },
  { range: 'bytes=0-0', status: 206, contentRange: 'bytes 0-0/10', body: '0' },
  { range: ' bytes=7-2000 ', status: 206, contentRange: 'bytes 7-9/10', body: '789' },
  { range: 'bytes=-4', status: 206, contentRange: 'bytes 6-9/10', body: '6789' },
  { range: 'bytes=-40', status: 206, contentRange: 'bytes 0-9/10', body: DIGITS },
  ...['-0', '-', '10-', '5-2'].map((part) => ({
    range: `bytes=${part}`,
    status: 416,
    contentRange: 'bytes */10',
    body: '',
  })),
  { content: '', range: 'bytes=0-', status: 416, contentRange: 'bytes */0', body: '' },
  { content: '', range: null, status: 200, contentRange: null, body: '' },
])('$range returns $status $contentRange', async ({ content = DIGITS, range, status, contentRange, body }) => {
  const response = await fileRangeResponse(range, fileOf(content), { 'Content-Type': 'audio/wav' })
  const header = (name: string) => response.headers.get(name)
  expect([response.status, header('Content-Range'), await response.text()]).toEqual([status, contentRange, body])
  expect([header('Content-Type'), Number(header('Content-Length'))]).toEqual(['audio/wav', body.length])
})

test('a range is read exactly, or not at all', async () => {
  const path = fileOf(DIGITS)
  // The end is exclusive here, so 2 to 5 is three bytes, whereas `bytes=0-0` above is one.
  expect(String(await readFileRange(path, 2, 5))).toBe('234')
  await expect(readFileRange(path, 8, 12)).rejects.toThrow('UPLOAD_RANGE_SHORT: read 2 of 4 bytes at 8')
})

test('a player that has read a part gets no more once the folder is to be deleted', async () => {
  // A million bytes, so that one read leaves much of the file unread.
  const path = fileOf(DIGITS.repeat(100_000))
  const responses = [await fileRangeResponse(null, path), await fileRangeResponse(null, fileOf(DIGITS))]
  const readers = responses.map(({ body }) => (body as ReadableStream<Uint8Array>).getReader())
  const readAll = async (reader = readers[0]) => {
    while (!(await reader?.read())?.done);
  }
  await readers[0]?.read()
  // Cuts off the first response; the second file lies in another folder, and its reader must still
  // reach the end.
  stopStreamsFrom(dirname(path))
  await expect(readAll()).rejects.toThrow()
  await readAll(readers[1])
})
