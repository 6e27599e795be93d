/**
 * The program of the automatic speech engine, llama-server. On macOS it comes with the application, on Windows it is
 * downloaded, and on Linux there is none.
 */
import { readFileSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { downloadFile } from '@main/cloud/download'
import { getSetting } from '@main/database/settings'
import { writeWholeFileSync } from '@main/files/whole-file'
import type { Hardware } from '@main/offline/hardware/hardware'
import { getShell } from '@main/shell'
import { runProgram } from '@node/processes/run'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import * as z from 'zod'
import { assertInsideBinDir, getBinDir, isFile, listFolder, programName } from './paths'

export type LlamaVariant = 'cpu' | 'vulkan' | 'metal'

type InstallableVariant = Exclude<LlamaVariant, 'metal'>

interface LlamaAsset {
  address: string
  sizeBytes: number
  sha256: string
}

interface LlamaInstallProgress {
  phase: 'downloading'
  receivedBytes: number
  totalBytes: number
}

type ReportProgress = (progress: LlamaInstallProgress) => void

const LLAMA_CPP_BUILD = 'b11146'
const RELEASE = `https://github.com/ggml-org/llama.cpp/releases/download/${LLAMA_CPP_BUILD}/llama-${LLAMA_CPP_BUILD}`

const LLAMA_ASSETS: Record<InstallableVariant, LlamaAsset> = {
  cpu: {
    address: `${RELEASE}-bin-win-cpu-x64.zip`,
    sizeBytes: 18_560_055,
    sha256: '14cf1303ca9ac3abd94816850532f9f9a69ac66fbaca3776fc6f9061c2fac1d1',
  },
  vulkan: {
    address: `${RELEASE}-bin-win-vulkan-x64.zip`,
    sizeBytes: 32_127_004,
    sha256: '55a378aa095b466979d85075234f66d7655c7a7483222af0c006c0e55b4d7bd6',
  },
}

const FOLDER_PREFIX = 'llama-server-'
const EXECUTABLE = 0o755
const VERSION_TIMEOUT_MS = 30 * SECOND
const QUOTED_LENGTH = 300

const metaSchema = z.object({
  build: z.string(),
  variant: z.enum(['cpu', 'vulkan']),
  dir: z.string().regex(/^[\w.-]+$/),
})

export class LlamaEngine {
  readonly #stopped = new AbortController()
  #installing: Promise<string> | null = null

  constructor(
    private readonly hardware: Pick<Hardware, 'detectHardware'>,
    private readonly arch: string = process.arch,
    private readonly assets = LLAMA_ASSETS,
  ) {}

  isLlamaEngineSupported(): boolean {
    const { platform } = getShell().app
    return platform === 'win32' || (platform === 'darwin' && this.#getBundledMacLlamaDir() !== null)
  }

  /** The program, or null when it has to be installed first. Never rejects. */
  async getLlamaServerPath(): Promise<string | null> {
    const bundled = this.#getBundledMacLlamaDir()
    if (bundled) return join(bundled, getLlamaServerBinaryName())
    const meta = readMetaSync()
    if (getShell().app.platform !== 'win32' || meta?.build !== LLAMA_CPP_BUILD) return null
    if (!(await this.#installedLlamaVariantMatches(meta.variant))) return null
    const path = join(getBinDir(), meta.dir, getLlamaServerBinaryName())
    return isFile(path) ? path : null
  }

  /** The build that this computer has or should get; null where there is none for it. */
  async resolveLlamaVariant(): Promise<LlamaVariant | null> {
    if (this.#getBundledMacLlamaDir()) return 'metal'
    if (getShell().app.platform !== 'win32') return null
    // Somebody who keeps whisper off the graphics card has a reason that holds here too.
    if (['cpu', 'openblas'].includes(getSetting('whisper_engine_variant') ?? '')) return 'cpu'
    const { hasAccelerator, gpu } = await this.hardware.detectHardware()
    return hasAccelerator && gpu ? 'vulkan' : 'cpu'
  }

  /** Of the download, for a variant that is installed. */
  getDownloadBytes(variant: LlamaVariant): number {
    return variant === 'metal' ? 0 : this.assets[variant].sizeBytes
  }

  /** Returns the program's path. A call during an install gets that install's result. */
  ensureLlamaEngineInstalled(onProgress: ReportProgress = () => {}): Promise<string> {
    this.#installing ??= this.#findOrInstall(onProgress).finally(() => {
      this.#installing = null
    })
    return this.#installing
  }

  /** Cancels the install that is under way. */
  async stop(): Promise<void> {
    this.#stopped.abort()
    await this.#installing?.catch(() => {})
  }

  async #findOrInstall(onProgress: ReportProgress): Promise<string> {
    const installed = await this.getLlamaServerPath()
    if (installed) return installed
    const variant = await this.resolveLlamaVariant()
    if (!variant || variant === 'metal') {
      throw new Error(`no llama-server build to install on ${getShell().app.platform}-${this.arch}`)
    }
    return this.#installLlamaEngine(variant, onProgress)
  }

  /** The record is written last, so a folder that is half filled is never used. */
  async #installLlamaEngine(variant: InstallableVariant, onProgress: ReportProgress): Promise<string> {
    const dir = `${FOLDER_PREFIX}${LLAMA_CPP_BUILD}-${variant}`
    const folder = join(getBinDir(), dir)
    const zipPath = join(getBinDir(), `${dir}.zip`)
    const { address, sizeBytes, sha256 } = this.assets[variant]
    try {
      await mkdir(getBinDir(), { recursive: true })
      await downloadFile(address, zipPath, {
        sizeBytes,
        sha256,
        signal: this.#stopped.signal,
        onProgress: (receivedBytes, totalBytes) => onProgress({ phase: 'downloading', receivedBytes, totalBytes }),
      })
      await rm(folder, { recursive: true, force: true })
      await extractWanted(zipPath, folder)
      const path = join(folder, getLlamaServerBinaryName())
      await verifyServerBinary(path)
      writeWholeFileSync(getMetaPath(), JSON.stringify({ build: LLAMA_CPP_BUILD, variant, dir }))
      await removeOtherBuilds(dir)
      return path
    } catch (error) {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
      throw error
    } finally {
      await rm(zipPath, { force: true }).catch(() => {})
    }
  }

  /** Where the graphics card could not be looked for, the build that is installed stays. */
  async #installedLlamaVariantMatches(installed: InstallableVariant): Promise<boolean> {
    const wanted = await this.resolveLlamaVariant()
    if (wanted === installed) return true
    return wanted === 'cpu' && (await this.hardware.detectHardware()).gpuDetection === 'undetermined'
  }

  #getBundledMacLlamaDir(): string | null {
    const { app } = getShell()
    if (app.platform !== 'darwin' || this.arch !== 'arm64') return null
    const folder = join(app.getFolder('resources'), 'engine', 'mac-arm64', 'llama')
    return isFile(join(folder, getLlamaServerBinaryName())) ? folder : null
  }
}

/** Puts the program and its libraries side by side into `folder`, whatever folders they have in the ZIP. */
async function extractWanted(zipPath: string, folder: string): Promise<string[]> {
  assertInsideBinDir(folder)
  const { unzip } = await import('fflate')
  const filter = ({ name }: { name: string }) => isWantedZipMember(fileNameOf(name))
  const entries = await promisify<Uint8Array, { filter: typeof filter }, Record<string, Uint8Array>>(unzip)(
    await readFile(zipPath),
    { filter },
  )
  await mkdir(folder, { recursive: true })
  const names: string[] = []
  for (const [entryName, bytes] of Object.entries(entries)) {
    const name = fileNameOf(entryName)
    if (name.includes('..')) throw new Error(`unsafe zip member ${entryName}`)
    await writeFile(join(folder, name), bytes, { mode: EXECUTABLE, flush: true })
    names.push(name)
  }
  return names
}

/** Returns what the program says about its version. */
export async function verifyServerBinary(path: string): Promise<string> {
  const { exitCode, output } = await runProgram(path, ['--version'], { timeoutMs: VERSION_TIMEOUT_MS }).then(
    ({ exitCode, stdout, stderr }) => ({ exitCode, output: stdout + stderr }),
    (error: unknown) => {
      throw new Error(`llama-server --version failed: ${errorMessage(error)}`, { cause: error })
    },
  )
  if (exitCode === 0) return output
  throw new Error(`llama-server --version failed: exit code ${exitCode} ${output.slice(-QUOTED_LENGTH).trim()}`)
}

function getLlamaServerBinaryName(): string {
  return programName('llama-server')
}

function isWantedZipMember(fileName: string): boolean {
  return fileName === getLlamaServerBinaryName() || /\.dll$/i.test(fileName)
}

function fileNameOf(entryName: string): string {
  return basename(entryName.replaceAll('\\', '/'))
}

function getMetaPath(): string {
  return join(getBinDir(), 'llama-server-meta.json')
}

function readMetaSync(): z.infer<typeof metaSchema> | null {
  try {
    return metaSchema.parse(JSON.parse(readFileSync(getMetaPath(), 'utf8')))
  } catch {
    return null
  }
}

/** What can't be deleted now, because it still runs, goes after the next install. */
async function removeOtherBuilds(current: string): Promise<void> {
  const others = listFolder(getBinDir()).filter((name) => name.startsWith(`${FOLDER_PREFIX}b`) && name !== current)
  await Promise.allSettled(others.map((name) => rm(join(getBinDir(), name), { recursive: true, force: true })))
}
