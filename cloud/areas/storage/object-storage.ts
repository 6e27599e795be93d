import { createHash, randomUUID } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { notFound, Refusal } from '@cloud/http/refusal'
import { SingleFlight } from '@cloud/http/single-flight'
import { renameWithRetry } from '@node/rename-with-retry'
import { errorCode } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'

type Bytes = AsyncIterable<Uint8Array>

export interface StoredPart {
  partNumber: number
  ETag: string
  sizeBytes: number
}

/** Keys and upload ids become file names. */
const SAFE_NAME = /^[\da-f-]{36}(\.\w+)?$/

/**
 * Objects are files in `objects/`, and never change once they are there. The parts of an upload wait in a folder of
 * `parts/`, each named after its number and digest. Every file is written as a draft and flushed first.
 */
export class ObjectStorage {
  readonly #assemblies = new SingleFlight<void>()

  constructor(
    private readonly dataDir: string,
    private readonly draftsDir: string,
  ) {}

  /** Keeps the extension of `filename`, for whoever downloads the object. */
  newKey(filename: string): string {
    return randomUUID() + (filename.match(/\.[a-z\d]{1,5}$/i)?.[0].toLowerCase() ?? '')
  }

  pathOf(key: string): string {
    return join(this.dataDir, 'objects', safeName(key))
  }

  /** Null when there is no such object. */
  async sizeOf(key: string): Promise<number | null> {
    return (await stat(this.pathOf(key)).catch(() => null))?.size ?? null
  }

  /** `write` makes the file at the path that it is given. */
  async create(key: string, write: (draft: string) => Promise<unknown>): Promise<void> {
    await this.#withDraft(async (draft) => {
      await write(draft)
      if ((await this.sizeOf(key)) !== null) return
      await mkdir(dirname(this.pathOf(key)), { recursive: true })
      await renameWithRetry(draft, this.pathOf(key))
    })
  }

  put(key: string, bytes: Bytes): Promise<void> {
    return this.create(key, (draft) => writeFlushed(draft, bytes))
  }

  /** From now on, and until it is assembled or removed, the upload takes parts. Its id is a UUID. */
  async startUpload(uploadId: string): Promise<void> {
    await mkdir(this.#partsDir(uploadId), { recursive: true })
  }

  /** Replaces an earlier part of that number. Returns the ETag. */
  putPart(uploadId: string, partNumber: number, bytes: Bytes): Promise<string> {
    return this.#withDraft(async (draft) => {
      const hash = createHash('sha256')
      await writeFlushed(
        draft,
        observed(bytes, (chunk) => hash.update(chunk)),
      )
      const part = { partNumber, ETag: `"${hash.digest('hex')}"` }
      const isReplaced = (name: string) => name.startsWith(`${partNumber}.`) && name !== partName(part)
      const names = await readdir(this.#partsDir(uploadId)).catch(() => Promise.reject(notFound('Upload')))
      await Promise.all(names.filter(isReplaced).map((name) => rm(this.#partPath(uploadId, name), { force: true })))
      await renameWithRetry(draft, this.#partPath(uploadId, partName(part)))
      return part.ETag
    })
  }

  /** In order. Empty once the upload is assembled or removed. */
  async listParts(uploadId: string): Promise<StoredPart[]> {
    const describe = async (name: string) => {
      const [partNumber, digest] = name.split('.')
      const stats = await stat(this.#partPath(uploadId, name)).catch(() => null)
      return stats ? { partNumber: Number(partNumber), ETag: `"${digest}"`, sizeBytes: stats.size } : []
    }
    const names = await readdir(this.#partsDir(uploadId)).catch(() => [])
    return (await Promise.all(names.map(describe))).flat().sort((a, b) => a.partNumber - b.partNumber)
  }

  /** Joins the parts, in the order given, to the object, and removes them. */
  assemble(uploadId: string, key: string, parts: StoredPart[]): Promise<void> {
    const paths = parts.map((part) => this.#partPath(uploadId, partName(part)))
    return this.#assemblies.run(key, async () => {
      if ((await this.sizeOf(key)) === null) await this.put(key, readInTurn(paths))
      await this.removeUpload(uploadId)
    })
  }

  /** Also one that is still being joined: it would come after its own deletion. */
  async remove(key: string): Promise<void> {
    await this.#assemblies.settled(key)
    await rm(this.pathOf(key), { force: true })
  }

  removeUpload(uploadId: string): Promise<void> {
    return rm(this.#partsDir(uploadId), { recursive: true, force: true, maxRetries: 5 })
  }

  /** When its last part came. Null without parts. */
  async lastChangeOf(uploadId: string): Promise<number | null> {
    return (await stat(this.#partsDir(uploadId)).catch(() => null))?.mtimeMs ?? null
  }

  #partsDir(uploadId: string): string {
    return join(this.dataDir, 'parts', safeName(uploadId))
  }

  #partPath(uploadId: string, name: string): string {
    return join(this.#partsDir(uploadId), name)
  }

  async #withDraft<Result>(work: (draft: string) => Promise<Result>): Promise<Result> {
    const draft = join(this.draftsDir, randomUUID())
    try {
      await mkdir(this.draftsDir, { recursive: true })
      return await work(draft)
    } catch (error) {
      if (errorCode(error) !== 'ENOSPC') throw error
      throw new Refusal(507, 'STORAGE_FULL', FAILURE_SENTENCES.cloudStorageFull)
    } finally {
      await rm(draft, { force: true })
    }
  }
}

function safeName(name: string): string {
  if (!SAFE_NAME.test(name)) throw notFound('Object')
  return name
}

function partName({ partNumber, ETag }: Pick<StoredPart, 'partNumber' | 'ETag'>): string {
  return `${partNumber}.${ETag.replaceAll('"', '')}`
}

function writeFlushed(path: string, bytes: Bytes): Promise<void> {
  return pipeline(bytes, createWriteStream(path, { flush: true }))
}

async function* observed(bytes: Bytes, onChunk: (chunk: Uint8Array) => void): Bytes {
  for await (const chunk of bytes) {
    onChunk(chunk)
    yield chunk
  }
}

async function* readInTurn(paths: string[]): Bytes {
  for (const path of paths) yield* createReadStream(path, { highWaterMark: 1024 * 1024 })
}
