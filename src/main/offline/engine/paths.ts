/** Where the speech engine lives. It stays in the user-data folder, wherever the models folder is. */
import { readdirSync, statSync } from 'node:fs'
import { dirname, join, resolve, sep } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'

const SILERO_NAME = /^ggml-silero-v(\d+(?:\.\d+)*)\.bin$/

export function getBinDir(): string {
  return join(getUserDataDir(), 'bin')
}

export function getMetaPath(): string {
  return join(getBinDir(), 'whisper-cli-meta.json')
}

export function getBinaryName(): string {
  return programName('whisper-cli')
}

export function getServerBinaryName(): string {
  return programName('whisper-server')
}

/** The engine that comes with the application, on macOS with Apple silicon. */
export function getBundledEngineDir(arch: string = process.arch): string | null {
  const { app } = getShell()
  if (app.platform !== 'darwin' || arch !== 'arm64') return null
  const folder = join(app.getFolder('resources'), 'engine', 'mac-arm64')
  return isFile(join(folder, 'whisper-cli')) ? folder : null
}

/** The Mac App Store build may run no program that it has written, so it uses the one in its bundle. */
export function getInPlaceEngineDir(): string | null {
  return getShell().app.isMacAppStore ? getBundledEngineDir() : null
}

/** Where `whisper-cli` is, or would be. */
export function getEngineBinaryPath(): string {
  return join(getInPlaceEngineDir() ?? getBinDir(), getBinaryName())
}

export function getServerBinaryPath(): string {
  return join(dirname(getEngineBinaryPath()), getServerBinaryName())
}

export function isEngineInstalled(): boolean {
  return isFile(getEngineBinaryPath())
}

export function getEngineFolders(): string[] {
  const inPlace = getInPlaceEngineDir()
  return inPlace ? [getBinDir(), inPlace] : [getBinDir()]
}

/** The newest voice-activity model, or null. */
export function getSileroVadModelPath(): string | null {
  const files = getEngineFolders().flatMap((folder) => listFolder(folder).map((name) => ({ folder, name })))
  const newest = pickNewestSileroVadModel(files.map(({ name }) => name))
  const file = files.find(({ name }) => name === newest)
  return file ? join(file.folder, file.name) : null
}

export function pickNewestSileroVadModel(names: string[]): string | null {
  const versionOf = (name: string) => name.match(SILERO_NAME)?.[1] ?? ''
  const newestFirst = (a: string, b: string) => versionOf(b).localeCompare(versionOf(a), 'en', { numeric: true })
  return names.filter(versionOf).sort(newestFirst)[0] ?? null
}

export function assertInsideBinDir(path: string): void {
  if (!isInside(getBinDir(), path)) throw new Error(`Refusing to operate on path outside engine bin dir: ${path}`)
}

/** The folder itself counts as inside. */
export function isInside(folder: string, path: string): boolean {
  return (resolve(path) + sep).startsWith(resolve(folder) + sep)
}

/** Empty when the folder is missing or can't be read. */
export function listFolder(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

export function programName(name: string): string {
  return getShell().app.platform === 'win32' ? `${name}.exe` : name
}

export function isFile(path: string): boolean {
  try {
    return statSync(path).isFile()
  } catch {
    return false
  }
}
