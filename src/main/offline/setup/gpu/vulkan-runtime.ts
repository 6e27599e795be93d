/** On Windows, a copy of the Vulkan loader for computers whose driver brought none. */
import { createHash } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { downloadFile } from '@main/cloud/download'
import type { GpuSystem } from '@main/offline/llm/gpu/system'
import { getUserDataDir } from '@main/shell'
import { renameWithRetry } from '@node/rename-with-retry'
import { errorMessage, isCancelled } from '@shared/errors'
import type { SetupResult } from '@shared/models/gpu'

/**
 * Two hashes are needed because two things are checked: sha256 covers the archive as downloaded,
 * memberSha256 the library taken out of it.
 */
interface PublishedLoader {
  url: string
  sizeBytes: number
  sha256: string
  /** The library inside the archive. */
  member: string
  memberSha256: string
}

interface EnsureOptions {
  signal: AbortSignal
  onProgress(progress: { phase: 'downloading' | 'verifying'; receivedBytes: number; totalBytes: number }): void
  published?: PublishedLoader
}

/**
 * These values describe one release and must change together. The version is part of the member's
 * path too, so a new URL alone would end in a failed check.
 */
const PUBLISHED_LOADER: PublishedLoader = {
  url: 'https://sdk.lunarg.com/sdk/download/1.4.357.0/windows/VulkanRT-X64-1.4.357.0-Components.zip',
  sizeBytes: 18_134_567,
  sha256: 'a14672efed15aafc7f5a16572d35cd3a3416eadf670aeee3cdf50ee32d5fbf83',
  member: 'VulkanRT-X64-1.4.357.0-Components/x64/vulkan-1.dll',
  memberSha256: 'cd862090370454630b31b174e3d4eb474fda38ea034998d1fe1767b0c99a8696',
}

const SYSTEM_FOLDERS = ['C:\\Windows\\System32', 'C:\\Windows\\SysWOW64']

/**
 * Holds the installed loader as well as the partial files, and is the folder that goes on PATH.
 */
export function getVulkanRuntimeDir(): string {
  return join(getUserDataDir(), 'runtime')
}

export function getVulkanRuntimeDllPath(): string {
  return join(getVulkanRuntimeDir(), 'vulkan-1.dll')
}

/** Returns the folder of a loader that is already there, or null. */
function detectExistingVulkanRuntime({ platform, exists }: Pick<GpuSystem, 'platform' | 'exists'>): string | null {
  if (platform !== 'win32') return null
  // Our own copy is looked for first, so it is the one named even if Windows has a loader too.
  if (exists(getVulkanRuntimeDllPath())) return getVulkanRuntimeDir()
  return SYSTEM_FOLDERS.find((folder) => exists(`${folder}\\vulkan-1.dll`)) ?? null
}

/** Never rejects. What is there stays as it is unless the download passes every check. */
export async function ensureVulkanRuntimeAvailable(
  system: Pick<GpuSystem, 'platform' | 'exists'>,
  { signal, onProgress, published = PUBLISHED_LOADER }: EnsureOptions,
): Promise<SetupResult> {
  // Reported as success, so a caller that needs Vulkan can simply go on.
  if (system.platform !== 'win32') {
    return { ok: true, code: 'not_needed', message: 'This system brings its own Vulkan runtime.' }
  }
  // Presence is enough here: a file that is found is neither hashed nor replaced.
  const folder = detectExistingVulkanRuntime(system)
  if (folder) return { ok: true, code: 'already_installed', message: `vulkan-1.dll already at ${folder}` }

  // Both temporary names differ from vulkan-1.dll, so an interrupted run is not mistaken for an
  // installed loader by the next one.
  const archivePath = join(getVulkanRuntimeDir(), 'vulkan.zip.part')
  const stagedPath = join(getVulkanRuntimeDir(), 'vulkan-1.dll.part')
  const { sizeBytes: totalBytes } = published
  try {
    await mkdir(getVulkanRuntimeDir(), { recursive: true })
    await downloadFile(published.url, archivePath, {
      signal,
      sizeBytes: totalBytes,
      sha256: published.sha256,
      onProgress: (receivedBytes) => onProgress({ phase: 'downloading', receivedBytes, totalBytes }),
    })
    onProgress({ phase: 'verifying', receivedBytes: totalBytes, totalBytes })
    // readMember throws on a wrong hash before anything is written. The flush puts the bytes on
    // disk before the rename, so a crash should not leave an incomplete file under the final name.
    await writeFile(stagedPath, await readMember(archivePath, published), { flush: true })
    // Both paths lie in one folder, so the loader appears under its final name in one step and not
    // piece by piece.
    await renameWithRetry(stagedPath, getVulkanRuntimeDllPath())
    const detail = { installedPath: getVulkanRuntimeDllPath() }
    return { ok: true, code: 'installed', message: 'The Vulkan runtime is installed.', detail }
  } catch (error) {
    if (isCancelled(error)) return { ok: false, code: 'cancelled', message: 'Setup cancelled.' }
    return {
      ok: false,
      code: 'install_failed',
      message: `The Vulkan runtime could not be installed. ${errorMessage(error)}`,
    }
  } finally {
    // Runs after success as well. The staged file has been renamed by then, which force tolerates,
    // and the catch keeps a failed cleanup from replacing the result.
    await Promise.all([archivePath, stagedPath].map((path) => rm(path, { force: true }).catch(() => {})))
  }
}

/** Puts our copy before the system's, for this process and those that it starts. */
export function registerVulkanRuntimeOnPath(platform: NodeJS.Platform, env = process.env): void {
  if (platform !== 'win32') return
  const folder = getVulkanRuntimeDir()
  // Blank parts are dropped, since an empty string falls through to an empty array that flatMap
  // removes: 'C:\\A; ;C:\\B' gives two folders.
  const folders = (env.PATH ?? '').split(';').flatMap((part) => part.trim() || [])
  // Compared without case, as Windows treats paths. A second call finds the folder and leaves PATH
  // unchanged, so it does not grow.
  if (folders.some((part) => part.toLowerCase() === folder.toLowerCase())) return
  env.PATH = `${folder};${env.PATH ?? ''}`
}

async function readMember(archivePath: string, { member, memberSha256 }: PublishedLoader): Promise<Uint8Array> {
  // Loaded only when an archive has to be opened, which most starts never need.
  const { unzip } = await import('fflate')
  // The filter lets fflate unpack the one wanted entry and skip the others. The type arguments
  // tell promisify what the callback delivers.
  const unzipMember = promisify<Uint8Array, Record<string, Uint8Array>>((data, done) =>
    unzip(data, { filter: ({ name }) => name === member }, done),
  )
  // An archive without the member gives undefined here, which ends in the same error as a wrong
  // hash.
  const bytes = (await unzipMember(await readFile(archivePath)))[member]
  if (bytes && createHash('sha256').update(bytes).digest('hex') === memberSha256) return bytes
  throw new Error('The download is not the expected file. Try again later.')
}
