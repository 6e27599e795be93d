/** The NVIDIA bundles on this computer: a folder for each version of the inference library, with a record inside. */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { getUserDataDir } from '@main/shell'
import { errorCode } from '@shared/errors'
import { parseJsonAs } from '@shared/schemas'
import { SECOND } from '@shared/time/durations'
import * as z from 'zod'
import { bundleFiles } from './manifest'

const CUDA_BUNDLE_DIR_NAME = 'llm-cuda'
export const CUDA_BUNDLE_MARKER = 'installed.json'
export const PACKAGE_DIR = 'win-x64-cuda'
export const BINS_DIR = 'win-x64-cuda/bins/win-x64-cuda'

const VERSION = /^\d+\.\d+\.\d+(-[\da-z.]+)?$/i
const LOCK_CODES = ['EBUSY', 'EPERM', 'ENOTEMPTY', 'EACCES']
const MAX_LOCK_FAILURES = 8

const markerSchema = z.object({
  nodeLlamaCppVersion: z.string(),
  files: bundleFiles,
  archiveSha256: z.string(),
  extractedSize: z.number(),
  installedAt: z.string(),
  packageDir: z.string(),
  binsDir: z.string(),
})

export type CudaBundleMarker = z.infer<typeof markerSchema>

export interface InstalledCudaBundle
  extends Pick<CudaBundleMarker, 'nodeLlamaCppVersion' | 'archiveSha256' | 'extractedSize' | 'installedAt'> {
  root: string
  /** With `binsDir`, what the worker needs to load it. */
  packageEntry: string
  binsDir: string
}

export function cudaBundleRoot(version: string): string {
  return join(getUserDataDir(), CUDA_BUNDLE_DIR_NAME, version)
}

/** Null unless every file is there with its size: a damaged bundle counts as not installed. */
export function readInstalledCudaBundle(version: string): InstalledCudaBundle | null {
  const root = cudaBundleRoot(version)
  const marker = parseJsonAs(markerSchema, readTextOrNull(join(root, CUDA_BUNDLE_MARKER)))
  if (marker?.nodeLlamaCppVersion !== version) return null
  const isWhole = marker.files.every(({ path, size }) => {
    const file = statSync(join(root, path), { throwIfNoEntry: false })
    return file?.isFile() && file.size === size
  })
  if (!isWhole) return null
  const { nodeLlamaCppVersion, archiveSha256, extractedSize, installedAt, packageDir, binsDir } = marker
  return {
    nodeLlamaCppVersion,
    archiveSha256,
    extractedSize,
    installedAt,
    root,
    packageEntry: join(root, packageDir, 'dist', 'index.js'),
    binsDir: join(root, binsDir),
  }
}

export function staleCudaBundleVersions(keep: string): string[] {
  try {
    const names = readdirSync(join(getUserDataDir(), CUDA_BUNDLE_DIR_NAME))
    return names.filter((name) => name !== keep && VERSION.test(name))
  } catch {
    return []
  }
}

/** The record goes first, so that a bundle which is only half removed never counts as installed. */
export async function removeCudaBundleVersion(version: string): Promise<void> {
  const root = cudaBundleRoot(version)
  for (const path of [join(root, CUDA_BUNDLE_MARKER), root]) {
    await withLockRetry(() => rm(path, { recursive: true, force: true }))
  }
}

/** On Windows, files stay locked for a moment after the worker that used them is gone. */
export async function withLockRetry(step: () => Promise<void>, baseDelayMs = SECOND / 4): Promise<void> {
  for (let failures = 1; ; failures++) {
    try {
      return await step()
    } catch (error) {
      if (failures >= MAX_LOCK_FAILURES || !LOCK_CODES.includes(errorCode(error) ?? '')) throw error
      await delay(Math.min(baseDelayMs * 2 ** (failures - 1), 8 * baseDelayMs))
    }
  }
}

function readTextOrNull(path: string): string | null {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return null
  }
}
