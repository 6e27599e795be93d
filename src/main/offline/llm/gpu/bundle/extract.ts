/** Unpacks a Brotli-compressed tar archive whose files are known beforehand. */
import { createReadStream } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { createBrotliDecompress } from 'node:zlib'
import { type BundleFile, isSafeBundlePath } from './manifest'

class BundleExtractError extends Error {
  override name = 'BundleExtractError'
}

/**
 * `other` stands for whatever is neither a plain file nor a folder, such as a link;
 * `extractBundle` refuses it.
 */
interface TarEntry {
  path: string
  size: number
  type: 'file' | 'directory' | 'other'
}

interface ExtractOptions {
  signal: AbortSignal
  /** The bytes of files written so far. */
  onProgress(writtenBytes: number): void
}

/**
 * Tar is laid out in blocks of this size: a header takes one, and file contents are padded to a
 * multiple of it.
 */
const BLOCK_BYTES = 512
/**
 * Where the header keeps its own checksum; `end` is exclusive. While summing, these eight bytes
 * count as spaces, since the sum can't include itself.
 */
const CHECKSUM = { start: 148, end: 156 }
const SPACE = 32

/** Rejects when the archive holds anything but exactly `files`. What it wrote until then stays in `targetDir`. */
export async function extractBundle(
  archivePath: string,
  targetDir: string,
  files: BundleFile[],
  { signal, onProgress }: ExtractOptions,
): Promise<void> {
  // What is still to come. An entry is taken out when it is met, so a second copy of the same path
  // is refused like an unknown file, and what remains at the end is lacking.
  const missing = new Map(files.map(({ path, size }) => [path, size]))
  const archive = createReadStream(archivePath)
  const unpacked = createBrotliDecompress()
  // `pipe` does not pass errors on. Without this handler a failed read would leave the loop below
  // waiting for bytes that never come.
  archive.on('error', (error) => unpacked.destroy(error)).pipe(unpacked)
  const source = new ByteSource(unpacked[Symbol.asyncIterator]())
  let writtenBytes = 0
  try {
    for (;;) {
      signal.throwIfAborted()
      // At the end of the stream `read` returns fewer bytes, which the parser rejects, so an
      // archive cut off before its closing block fails here.
      const entry = parseTarHeader(await source.read(BLOCK_BYTES))
      if (!entry) break
      if (entry.type === 'directory') {
        // Folders are not created from their entries; `writeEntry` makes the ones that files need.
        if (isSafeBundlePath(entry.path)) continue
        throw new BundleExtractError(`unsafe folder in the archive: ${entry.path}`)
      }
      if (entry.type === 'other' || missing.get(entry.path) !== entry.size) {
        throw new BundleExtractError(`the archive holds a file that its manifest does not list: ${entry.path}`)
      }
      missing.delete(entry.path)
      await writeEntry(source, bundleFileAbsPath(targetDir, entry.path), entry.size, (bytes) => {
        // Checked for each piece, so that an abort doesn't have to wait for the end of a large
        // file.
        signal.throwIfAborted()
        writtenBytes += bytes
        onProgress(writtenBytes)
      })
    }
    const [lacking] = missing.keys()
    if (lacking) throw new BundleExtractError(`the archive lacks ${lacking}`)
  } finally {
    // Also reached on success, where the loop stops at the closing block and may leave the streams
    // unread.
    archive.destroy()
    unpacked.destroy()
  }
}

/** Null for the block that ends the archive. */
export function parseTarHeader(block: Buffer): TarEntry | null {
  if (block.length !== BLOCK_BYTES) throw new BundleExtractError('short tar header')
  if (block.every((byte) => byte === 0)) return null
  // Fields are filled up with NUL bytes, so the text ends at the first one. The `s` flag lets the
  // dot match line breaks after it.
  const text = (start: number, length: number) => block.toString('utf8', start, start + length).replace(/\0.*$/s, '')
  // Numbers are octal text: "00000000011" is 9. A blank field counts as 0.
  const octal = (start: number, length: number) => Number.parseInt(text(start, length).trim() || '0', 8)

  const sum = block.reduce(
    (total, byte, index) => total + (index >= CHECKSUM.start && index < CHECKSUM.end ? SPACE : byte),
    0,
  )
  if (sum !== octal(CHECKSUM.start, 8)) throw new BundleExtractError('tar header checksum mismatch')
  if (!text(257, 6).startsWith('ustar')) throw new BundleExtractError('not a ustar archive')
  const [name, prefix, flag] = [text(0, 100), text(345, 155), text(156, 1)]
  const types: Partial<Record<string, TarEntry['type']>> = { '': 'file', '0': 'file', '5': 'directory' }
  // Long paths are split over two fields: prefix "a/b" and name "c.dll" give "a/b/c.dll".
  return { path: prefix ? `${prefix}/${name}` : name, size: octal(124, 12), type: types[flag] ?? 'other' }
}

function bundleFileAbsPath(root: string, path: string): string {
  if (!isSafeBundlePath(path)) throw new BundleExtractError(`unsafe path in the archive: ${path}`)
  return join(root, ...path.split('/'))
}

async function writeEntry(
  source: ByteSource,
  path: string,
  size: number,
  onWritten: (bytes: number) => void,
): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  // `wx` fails when the file exists, so nothing is overwritten and the target folder has to start
  // out empty.
  const file = await open(path, 'wx')
  try {
    for (let left = size; left > 0; ) {
      const piece = await source.readSome(left)
      if (piece.length === 0) throw new BundleExtractError('the archive ends in the middle of a file')
      await file.writeFile(piece)
      left -= piece.length
      onWritten(piece.length)
    }
    // Asks for the contents to be on the disk before the install goes on to record them.
    await file.datasync()
  } finally {
    await file.close()
  }
  // Skips the padding, so the next read starts at a header. A file of 9 bytes is followed by 503;
  // the outer remainder makes it 0 instead of 512 for a file of exactly 512.
  await source.read((BLOCK_BYTES - (size % BLOCK_BYTES)) % BLOCK_BYTES)
}

/**
 * Turns chunks of arbitrary length into reads of a wanted length. What a chunk holds beyond the
 * request waits in `#rest`, so calls must follow one another and not overlap.
 */
class ByteSource {
  #rest: Buffer = Buffer.alloc(0)

  constructor(private readonly chunks: AsyncIterator<Buffer>) {}

  /** At least one byte and at most `length`, or none at the end. */
  async readSome(length: number): Promise<Buffer> {
    if (this.#rest.length === 0) {
      const next = await this.chunks.next()
      if (next.done) return this.#rest
      this.#rest = next.value
    }
    // `subarray` stops at the end of the chunk, so the piece may be shorter than asked. Both parts
    // are views of the same memory, not copies.
    const piece = this.#rest.subarray(0, length)
    this.#rest = this.#rest.subarray(length)
    return piece
  }

  /** Fewer bytes only at the end. */
  async read(length: number): Promise<Buffer> {
    const pieces: Buffer[] = []
    for (let left = length; left > 0; ) {
      const piece = await this.readSome(left)
      if (piece.length === 0) break
      pieces.push(piece)
      left -= piece.length
    }
    return Buffer.concat(pieces)
  }
}
