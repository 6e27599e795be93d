/** On macOS the speech engine comes with the application. Where it does not, it is built from its sources. */
import { copyFile, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { getShell } from '@main/shell'
import { AppError } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { EngineProgress } from '@shared/models/engine'
import { BUNDLED_MAC_ENGINE_VERSION, getPinnedEngineVersion } from './builds'
import { verifyStagedBinary } from './health'
import { getBundledEngineDir, listFolder } from './paths'
import type { StagedEngine } from './staging'
import { buildEngineFromSourceMac } from './whisper-cli-mac-builder'

interface MacEngineSteps {
  signal: AbortSignal
  onProgress(progress: EngineProgress): void
  arch?: string
}

class BundledEngineMissingError extends AppError {
  override name = 'BundledEngineMissingError'

  constructor() {
    super('ENGINE_MISSING', FAILURE_SENTENCES.speechEngineNotIncluded)
  }
}

/** Throws when the application is damaged. The engine that comes with it runs only on Apple silicon. */
export function resolveMacEngineStrategy(arch: string = process.arch): 'stage' | 'build' {
  if (getBundledEngineDir(arch)) return 'stage'
  if (getShell().app.isPackaged && arch === 'arm64') throw new BundledEngineMissingError()
  return 'build'
}

/** Fills `stagingDir` with an engine that starts. */
export async function stageMacEngine(stagingDir: string, steps: MacEngineSteps): Promise<StagedEngine> {
  await mkdir(stagingDir, { recursive: true })
  if (resolveMacEngineStrategy(steps.arch) === 'build') {
    await buildEngineFromSourceMac(stagingDir, steps)
    return { version: getPinnedEngineVersion() }
  }
  const bundle = getBundledEngineDir(steps.arch) ?? ''
  const files = listFolder(bundle).filter((name) => /^(whisper-(cli|server)|ggml-silero-v[\d.]+\.bin)$/.test(name))
  // A copy keeps the file's mode, so the programs stay executable.
  for (const name of files) await copyFile(join(bundle, name), join(stagingDir, name))
  steps.onProgress({ phase: 'verifying', percent: 100, receivedBytes: 0, totalBytes: 0 })
  await verifyStagedBinary(stagingDir)
  return { version: BUNDLED_MAC_ENGINE_VERSION, bundleVersion: BUNDLED_MAC_ENGINE_VERSION }
}
