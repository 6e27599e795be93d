/** The record of which engine is installed. */
import { readFileSync } from 'node:fs'
import { writeWholeFileSync } from '@main/files/whole-file'
import type { EngineBackendKind, EngineVariant } from '@shared/models/engine'
import * as z from 'zod'
import { BUNDLED_MAC_ENGINE_VERSION, getPinnedEngineVersion } from './builds'
import { getBundledEngineDir, getInPlaceEngineDir, getMetaPath } from './paths'

export const UNKNOWN_VERSION = 'unknown'

const metaSchema = z.object({
  installedVersion: z.string().catch(UNKNOWN_VERSION),
  variant: z.enum(['cpu', 'cuda-12.4', 'vulkan', 'metal']).optional().catch(undefined),
  /** The version of the macOS bundle that the files were copied from. */
  bundleVersion: z.string().optional().catch(undefined),
})

/** Null without a readable record. */
export function getInstalledEngineVersion(): string | null {
  return getInPlaceEngineDir() ? BUNDLED_MAC_ENGINE_VERSION : (readMeta()?.installedVersion ?? null)
}

export function getInstalledVariant(): EngineVariant | null {
  return readMeta()?.variant ?? null
}

/** What the build can use, which is known before any run has reported what it does use. */
export function getInstalledEngineBackendKind(): EngineBackendKind {
  if (getInPlaceEngineDir()) return 'gpu'
  const variant = getInstalledVariant()
  if (!variant) return 'unknown'
  return variant === 'cpu' ? 'cpu' : 'gpu'
}

export function isEngineUpdateAvailable(installedVersion: string | null, pin = getPinnedEngineVersion()): boolean {
  return installedVersion !== null && installedVersion !== pin
}

/** Whether this version of the application has brought another engine than the one that was copied from its bundle. */
export function isBundledMacEngineStale(arch?: string): boolean {
  if (getInPlaceEngineDir() || !getBundledEngineDir(arch)) return false
  return readMeta()?.bundleVersion !== BUNDLED_MAC_ENGINE_VERSION
}

export function writeMeta(installedVersion: string, variant?: EngineVariant, bundleVersion?: string): void {
  writeWholeFileSync(
    getMetaPath(),
    JSON.stringify({ installedAt: new Date().toISOString(), installedVersion, variant, bundleVersion }),
  )
}

function readMeta(): z.infer<typeof metaSchema> | null {
  try {
    return metaSchema.parse(JSON.parse(readFileSync(getMetaPath(), 'utf8')))
  } catch {
    return null
  }
}
