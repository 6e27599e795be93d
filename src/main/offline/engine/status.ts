/** What pages ask about the installed engine. */
import { dirname } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { EngineDetails, EngineStatus, OpenEngineFolderReply } from '@shared/models/engine'
import { getPinnedEngineVersion } from './builds'
import { runEngineSmokeTest } from './health'
import {
  getInstalledEngineBackendKind,
  getInstalledEngineVersion,
  isBundledMacEngineStale,
  isEngineUpdateAvailable,
  UNKNOWN_VERSION,
} from './meta'
import { getEngineBinaryPath, getInPlaceEngineDir, getSileroVadModelPath, isEngineInstalled, isInside } from './paths'

const log = createLogger('engine-ipc')

export async function getEngineStatus(): Promise<EngineStatus> {
  const files = describeFiles()
  if (!files.binaryOnDisk) return { ...files, installed: false }
  const { ok, version, error } = await runEngineSmokeTest()
  if (ok) return { ...files, installed: true, version }
  log.warn(`engine:status smoke test failed: ${error}`)
  return { ...files, installed: false }
}

export async function getEngineDetails(): Promise<EngineDetails> {
  const files = describeFiles()
  const health = files.binaryOnDisk ? await runEngineSmokeTest() : null
  const sileroVadPath = health && getSileroVadModelPath()
  return {
    ...files,
    installed: health?.ok ?? false,
    installedVersion: health && getInstalledEngineVersion(),
    sileroVadInstalled: sileroVadPath !== null,
    sileroVadPath,
    smokeTestOk: health?.ok ?? false,
    ...(health?.error && { smokeTestError: health.error }),
    backendKind: health ? getInstalledEngineBackendKind() : 'unknown',
  }
}

/** The programs print no version of their own, so this is the one that was recorded at the install. */
export function getEngineVersion(): string {
  return getInstalledEngineVersion() ?? UNKNOWN_VERSION
}

export async function openInstallFolder(): Promise<OpenEngineFolderReply> {
  if (!isEngineInstalled()) {
    return { ok: false, code: 'not_installed', error: 'Engine binary is not installed yet; nothing to show.' }
  }
  const path = dirname(getEngineBinaryPath())
  if (!isInside(getUserDataDir(), path) && path !== getInPlaceEngineDir()) {
    return { ok: false, code: 'path_escape', error: `Refusing to open path outside userData: ${path}` }
  }
  try {
    await getShell().outside.showItemInFolder(getEngineBinaryPath())
    return { ok: true, path }
  } catch (error) {
    return { ok: false, code: 'open_failed', error: errorMessage(error) }
  }
}

function describeFiles() {
  const binaryOnDisk = isEngineInstalled()
  return {
    binaryOnDisk,
    binaryPath: getEngineBinaryPath(),
    pinnedVersion: getPinnedEngineVersion(),
    updateAvailable:
      binaryOnDisk && (isBundledMacEngineStale() || isEngineUpdateAvailable(getInstalledEngineVersion())),
  }
}
