/** The speech engine's installation, as pages see it. */

/** A build of whisper.cpp. */
export type EngineVariant = 'cpu' | 'cuda-12.4' | 'vulkan' | 'metal'

/** A build, or a value of the setting `whisper_engine_variant`. */
export type EngineChoice = 'auto' | 'cpu' | 'openblas' | 'cublas' | 'cuda-12.4' | 'vulkan'

export type EngineBackendKind = 'gpu' | 'cpu' | 'unknown'

export interface EngineStatus {
  /** The program exists and starts. */
  installed: boolean
  binaryOnDisk: boolean
  binaryPath: string
  version?: string
  pinnedVersion: string
  updateAvailable: boolean
}

export interface EngineDetails extends Omit<EngineStatus, 'version'> {
  installedVersion: string | null
  sileroVadInstalled: boolean
  sileroVadPath: string | null
  smokeTestOk: boolean
  smokeTestError?: string
  backendKind: EngineBackendKind
}

export interface InstalledEngine {
  binaryPath: string
  version: string
  variant: EngineVariant
  /** Why the processor build was installed instead of the one for the graphics card. */
  gpuFallbackReason?: string
}

export interface EngineProgress {
  phase: 'downloading' | 'extracting' | 'verifying'
  /** Of the download, from 0 to 100. */
  percent: number
  receivedBytes: number
  totalBytes: number
}

export type OpenEngineFolderReply =
  { ok: true; path: string } | { ok: false; code: 'not_installed' | 'path_escape' | 'open_failed'; error: string }
