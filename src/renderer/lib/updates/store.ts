import { desktop } from '@renderer/lib/desktop'
import { errorMessage } from '@shared/errors'
import { create } from 'zustand'

export type UpdateStatus = 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'error'

interface UpdateState {
  status: UpdateStatus
  newVersion: string | null
  downloadPercent: number
  errorMessage: string | null
  errorCode: string | null
  /** Whether the main process can update this build. */
  supported: boolean
  setChecking(): void
  setAvailable(version: string): void
  setIdle(): void
  setError(message: string): void
  dismiss(): void
  installUpdate(): Promise<void>
  /** Returns whether the service has answered. Never rejects. */
  checkForUpdates(): Promise<boolean>
}

const NO_ERROR = { errorMessage: null, errorCode: null }

/** This page's mirror of the main process's updater. */
export const useUpdateStore = create<UpdateState>((set, get) => {
  const ask = async (request: Promise<unknown>) => {
    await request.catch((error) => get().setError(errorMessage(error)))
  }
  return {
    status: 'idle',
    newVersion: null,
    downloadPercent: 0,
    ...NO_ERROR,
    supported: false,
    setChecking: () => set({ status: 'checking', ...NO_ERROR }),
    setAvailable: (newVersion) => set({ status: 'available', newVersion, downloadPercent: 0 }),
    setIdle: () => set({ status: 'idle', ...NO_ERROR }),
    setError: (message) => set({ status: 'error', errorMessage: message, errorCode: null }),
    dismiss: () => get().setIdle(),
    installUpdate: () => ask(desktop.update.install()),
    async checkForUpdates() {
      try {
        return !(await desktop.update.check()).error
      } catch (error) {
        get().setError(errorMessage(error))
        return false
      }
    },
  }
})

let isListening = false

export function initUpdateListeners(): void {
  const { update } = desktop
  const { setState, getState } = useUpdateStore
  if (!isListening) {
    isListening = true
    update.onChecking(getState().setChecking)
    update.onAvailable(({ version }) => getState().setAvailable(version))
    update.onNotAvailable(() => {
      getState().setIdle()
      // One that was downloaded before is still there.
      showDownloadedUpdate()
    })
    update.onProgress(({ percent }) => setState({ status: 'downloading', downloadPercent: percent }))
    update.onDownloaded(({ version }) => setState({ status: 'ready', newVersion: version }))
    update.onError(({ message, code }) => setState({ status: 'error', errorMessage: message, errorCode: code ?? null }))
  }

  // Also for a window that was opened after the download.
  showDownloadedUpdate()
}

/** A build without an updater rejects the call. */
function showDownloadedUpdate(): void {
  const { setState, getState } = useUpdateStore
  desktop.update.getState().then(
    ({ supported, downloadedVersion }) => {
      setState({ supported })
      if (downloadedVersion && getState().status !== 'ready')
        setState({ status: 'ready', newVersion: downloadedVersion })
    },
    () => {},
  )
}
