/** A new engine is unpacked beside the installed one, and replaces it only once it has been checked. */
import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { createLogger } from '@node/log'
import { renameSyncWithRetry } from '@node/rename-with-retry'
import { errorMessage } from '@shared/errors'
import { assertInsideBinDir, getBinDir, listFolder } from './paths'

export interface StagedEngine {
  version: string
  /** When it comes from the macOS bundle. */
  bundleVersion?: string
}

const log = createLogger('whisper-engine')

const EXECUTABLE = 0o755
const GGML_LIBRARY = /^ggml.*\.dll$/i

export async function extractZip(zipPath: string, stagingDir: string): Promise<void> {
  assertInsideBinDir(stagingDir)
  const { unzip } = await import('fflate')
  // This form inflates in other threads.
  const entries = await promisify<Uint8Array, Record<string, Uint8Array>>(unzip)(await readFile(zipPath))
  await mkdir(stagingDir, { recursive: true })

  for (const [entryName, bytes] of Object.entries(entries)) {
    const name = entryName.replaceAll('\\', '/').replace(/^Release\//, '')
    if (name === '' || name.endsWith('/')) continue
    if (/\.\.|^\/|^[a-z]:/i.test(name)) throw new Error(`ZIP entry contains unsafe path component: ${entryName}`)
    const target = join(stagingDir, name)
    assertInsideBinDir(target)
    await mkdir(dirname(target), { recursive: true })
    await writeFile(target, bytes, { mode: EXECUTABLE, flush: true })
  }
}

/** Whisper loads every ggml library that lies beside it, also one of the build before. */
export function staleGgmlDllsToRemove(installedNames: string[], stagedNames: string[]): string[] {
  const staged = stagedNames.filter((name) => GGML_LIBRARY.test(name)).map((name) => name.toLowerCase())
  if (staged.length === 0) return []
  return installedNames.filter((name) => GGML_LIBRARY.test(name) && !staged.includes(name.toLowerCase()))
}

/**
 * Moves the staged files into the engine folder: all of them, or none. Synchronous, so that no transcription starts in
 * between. The files that they replace end up in `replacedDir`.
 */
export function promoteStaging(stagingDir: string, replacedDir: string): void {
  assertInsideBinDir(stagingDir)
  assertInsideBinDir(replacedDir)
  const binDir = getBinDir()
  const staged = readdirSync(stagingDir, { recursive: true, encoding: 'utf8' })
    .filter((name) => statSync(join(stagingDir, name)).isFile())
    .sort()
  const moves: [from: string, to: string][] = []
  const move = (name: string, fromDir: string, toDir: string) => {
    const [from, to] = [join(fromDir, name), join(toDir, name)]
    mkdirSync(dirname(to), { recursive: true })
    renameSyncWithRetry(from, to)
    moves.push([from, to])
  }

  try {
    for (const name of staged) {
      if (existsSync(join(binDir, name))) move(name, binDir, replacedDir)
      move(name, stagingDir, binDir)
    }
  } catch (error) {
    for (const [from, to] of moves.reverse()) renameSyncWithRetry(to, from)
    throw error
  }

  for (const name of staleGgmlDllsToRemove(listFolder(binDir), staged)) {
    try {
      move(name, binDir, replacedDir)
      log.info(`Removed stale backend DLL from a previous install: ${name}`)
    } catch (error) {
      log.warn(`Could not remove stale backend DLL ${name}: ${errorMessage(error)}`)
    }
  }
}
