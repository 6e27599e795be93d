/** This page's mirror of the speech engine: whether it is installed, and the installation that the page started. */
import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { getT } from '@renderer/lib/i18n'
import { errorMessage } from '@shared/errors'
import type { EngineProgress, InstalledEngine } from '@shared/models/engine'
import { create } from 'zustand'
import { localModeWords } from './words'

interface EngineState {
  /** It is on disk and starts. */
  installed: boolean
  loaded: boolean
  /** Set while this page installs it. */
  installing: EngineProgress | null
}

const STATUS_NOT_READ = { category: 'offline-engine', level: 'warning', message: 'engine.status() rejected' } as const
const PHASES: EngineProgress['phase'][] = ['downloading', 'extracting', 'verifying']

export const useEngineStore = create<EngineState>(() => ({ installed: false, loaded: false, installing: null }))

let reading: Promise<void> | undefined
let installation: Promise<InstalledEngine> | undefined

/** Reads the status, and follows it from the first call on. Calls at the same time share one read. Never rejects. */
export function refreshEngine(): Promise<void> {
  follow()
  reading ??= read().finally(() => {
    reading = undefined
  })
  return reading
}

/** Rejects with a sentence to show, also when the engine was installed but does not start. */
export function installEngine(): Promise<InstalledEngine> {
  installation ??= install().finally(() => {
    installation = undefined
    useEngineStore.setState({ installing: null })
  })
  return installation
}

async function install(): Promise<InstalledEngine> {
  const { t } = getT(localModeWords)
  follow()
  useEngineStore.setState({ installing: { phase: 'downloading', percent: 0, receivedBytes: 0, totalBytes: 0 } })
  const engine = await desktop.engine
    .install()
    .catch((error) => {
      throw new Error(isUnserved(error) ? t('localSetupNoBridge') : explainError(error, 'download'), { cause: error })
    })
    .finally(readAfterChange)
  if (!useEngineStore.getState().installed) throw new Error(t('engineSmokeFailed'))
  return engine
}

async function read(): Promise<void> {
  const status = await desktop.engine.status().catch((failure) => {
    addBreadcrumb({ ...STATUS_NOT_READ, data: { error: errorMessage(failure) } })
    return logFailure('[Engine] status not read:')(failure)
  })
  useEngineStore.setState({ installed: status?.installed ?? false, loaded: true })
}

/** A read that is already running may have looked before the change. */
async function readAfterChange(): Promise<void> {
  await reading
  await refreshEngine()
}

let isFollowing = false

function follow(): void {
  if (isFollowing) return
  isFollowing = true
  desktop.engine.onComplete(() => void readAfterChange())
  desktop.engine.onError(() => void readAfterChange())
  desktop.engine.onProgress((progress) => {
    const { installing } = useEngineStore.getState()
    const isForward = installing && PHASES.indexOf(progress.phase) >= PHASES.indexOf(installing.phase)
    if (isForward) useEngineStore.setState({ installing: progress })
  })
}
