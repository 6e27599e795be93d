/** Unpacks a gzipped ustar archive of plain files and folders, a piece at a time. */
import { createReadStream } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream'
import { createGunzip } from 'node:zlib'
import { errorCode } from '@shared/errors'
import { refuseUpdate } from './refusal'

const BLOCK_BYTES = 512
const FILE = '0'
const FOLDER = '5'

interface Entry {
  path: string
  type: string
  size: number
  isProgram: boolean
}

/** Every file is on the disk when this resolves. Links, and paths that lead out of `folder`, are refused. */
export async function unpack(archive: string, folder: string): Promise<void> {
  // A failure of either reaches whoever reads the chunks.
  const chunks = pipeline(createReadStream(archive), createGunzip(), () => {})
  try {
    await extractEntries(new ByteReader(chunks), folder)
  } catch (error) {
    throw errorCode(error)?.startsWith('Z_') ? refuseUpdate('UPDATE_DAMAGED', error) : error
  } finally {
    chunks.destroy()
  }
}

async function extractEntries(reader: ByteReader, folder: string): Promise<void> {
  for (;;) {
    const header = await reader.read(BLOCK_BYTES)
    if (header.every((byte) => byte === 0)) return reader.skipRest()
    const entry = parseHeader(header)
    const path = join(folder, entry.path)
    await mkdir(entry.type === FOLDER ? path : dirname(path), { recursive: true })
    if (entry.type === FILE) await extractFile(reader, path, entry)
  }
}

async function extractFile(reader: ByteReader, path: string, { size, isProgram }: Entry): Promise<void> {
  const file = await open(path, 'wx', isProgram ? 0o755 : 0o644)
  try {
    for await (const piece of reader.pieces(size)) await file.writeFile(piece)
    await file.sync()
  } finally {
    await file.close()
  }
  await reader.read((BLOCK_BYTES - (size % BLOCK_BYTES)) % BLOCK_BYTES)
}

function parseHeader(header: Buffer): Entry {
  const text = (start: number, length: number) => header.toString('utf8', start, start + length).replace(/\0.*/s, '')
  const size = Number.parseInt(text(124, 12), 8)
  if (text(257, 5) !== 'ustar' || !(size >= 0)) throw refuseUpdate('UPDATE_DAMAGED')

  const path = [text(345, 155), text(0, 100)].filter(Boolean).join('/')
  const type = text(156, 1)
  const leadsOut = /^\/|[\\:]/.test(path) || path.split('/').includes('..')
  if (leadsOut || (type !== FILE && type !== FOLDER)) throw refuseUpdate('UPDATE_UNSAFE')
  return { path, type, size, isProgram: (Number.parseInt(text(100, 8), 8) & 0o100) !== 0 }
}

class ByteReader {
  readonly #chunks: AsyncIterator<Buffer>
  #held: Buffer = Buffer.alloc(0)

  constructor(chunks: AsyncIterable<Buffer>) {
    this.#chunks = chunks[Symbol.asyncIterator]()
  }

  async *pieces(length: number): AsyncGenerator<Buffer> {
    for (let left = length; left > 0; ) {
      if (this.#held.length === 0) {
        const next = await this.#chunks.next()
        if (next.done) throw refuseUpdate('UPDATE_DAMAGED')
        this.#held = next.value
      }
      const piece = this.#held.subarray(0, left)
      this.#held = this.#held.subarray(piece.length)
      left -= piece.length
      yield piece
    }
  }

  async read(length: number): Promise<Buffer> {
    const pieces: Buffer[] = []
    for await (const piece of this.pieces(length)) pieces.push(piece)
    return Buffer.concat(pieces)
  }

  async skipRest(): Promise<void> {
    while (!(await this.#chunks.next()).done);
  }
}
