import { createHash } from 'node:crypto'
import { createWriteStream, existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { SingleFlight } from '@cloud/http/single-flight'
import { renameWithRetry } from '@node/rename-with-retry'
import { errorMessage } from '@shared/errors'
import { getCatalogue, listSourceModels } from './manifest'
import type { DownloadSources } from './sources'

/** Models that the service needs and the application has not installed. They are downloaded when first needed. */
export class OwnModels {
  readonly #downloads = new SingleFlight<void>()

  constructor(
    private readonly dataDir: string,
    private readonly sources: DownloadSources,
  ) {}

  /** Null when the publisher can't be reached, or must not be asked. */
  async find(modelId: string): Promise<string | null> {
    const { modelsSource, publishers } = this.sources
    const served = modelsSource && listSourceModels(modelsSource).find(({ id }) => id === modelId)
    if (served) return join(modelsSource, served.filename)
    const entry = getCatalogue().models.find(({ id }) => id === modelId)
    if (!entry?.sha256) return null
    const path = join(this.dataDir, 'models', entry.filename)
    if (existsSync(path)) return path
    if (!publishers) return null
    try {
      await this.#downloads.run(path, () =>
        download(publishers.hub + new URL(entry.url).pathname, entry.sha256 ?? '', path),
      )
      return path
    } catch (error) {
      console.warn(`[Cloud] ${modelId} could not be downloaded: ${errorMessage(error)}`)
      return null
    }
  }
}

async function download(url: string, sha256: string, path: string): Promise<void> {
  const draft = `${path}.part`
  await mkdir(join(path, '..'), { recursive: true })
  try {
    const reply = await fetch(url)
    if (!reply.ok || !reply.body) throw new Error(`HTTP ${reply.status}`)
    const hash = createHash('sha256')
    const observe = async function* (chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        hash.update(chunk)
        yield chunk
      }
    }
    await pipeline(reply.body, observe, createWriteStream(draft, { flush: true }))
    if (hash.digest('hex') !== sha256) throw new Error('the file has another digest')
    await renameWithRetry(draft, path)
  } finally {
    await rm(draft, { force: true })
  }
}
