import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { DownloadSources } from '@cloud/areas/downloads/sources'

const ENGINE_ZIP = 'whisper-linux-x64.zip'
const PROGRAM = 'whisper-server'

/** For a service that runs alone: the engine that it hands out to others, unpacked when it is first needed. */
export class SourceEngine {
  readonly #path: string
  readonly #zips: string[]

  constructor(workDir: string, { modelsSource, engineDir }: DownloadSources) {
    this.#path = join(workDir, PROGRAM)
    this.#zips = [modelsSource, engineDir].flatMap((folder) => (folder ? join(folder, ENGINE_ZIP) : []))
  }

  findProgram(): string | null {
    return process.platform === 'linux' && this.#zips.some(existsSync) ? this.#path : null
  }

  /** Does nothing for another program than its own. */
  async unpackIfNeeded(program: string): Promise<void> {
    const zip = this.#zips.find(existsSync)
    if (program !== this.#path || !zip) return
    const { unzipSync } = await import('fflate')
    // Synchronous from here on, so that no second caller starts a program that is half written.
    if (existsSync(program)) return
    const bytes = unzipSync(readFileSync(zip), { filter: ({ name }) => name === PROGRAM })[PROGRAM]
    if (!bytes) throw new Error(`${ENGINE_ZIP} holds no ${PROGRAM}`)
    mkdirSync(dirname(program), { recursive: true })
    writeFileSync(program, bytes, { mode: 0o755 })
  }
}
