/** What the on-device model is writing for recordings on this computer, and why its last run failed. */
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

interface RunOutcome {
  ok: boolean
  code?: string
  error?: string
}

export type LocalRun = { state: 'running' } | { state: 'failed'; code?: string; error?: string; at: number }

interface LocalRunsState {
  /** By staging id. A run that ended well, or was cancelled, leaves nothing. */
  runs: Record<string, LocalRun>
  markStart(stagingId: string): void
  markComplete(stagingId: string, outcome: RunOutcome): void
  reset(): void
}

function createLocalRunsStore() {
  const store = create<LocalRunsState>((set) => ({
    runs: {},
    markStart: (stagingId) => set(({ runs }) => ({ runs: { ...runs, [stagingId]: { state: 'running' } } })),
    markComplete: (stagingId, { ok, code, error }) =>
      set(({ runs: { [stagingId]: _ended, ...runs } }) => {
        if (ok || code === 'CANCELLED') return { runs }
        return { runs: { ...runs, [stagingId]: { state: 'failed', code, error, at: Date.now() } } }
      }),
    reset: () => set({ runs: {} }),
  }))
  onSignOutCleanup(store.getState().reset)
  return store
}

/** Automatic summaries. */
export const useOfflineEnrichStore = createLocalRunsStore()
export const useLocalChaptersStore = createLocalRunsStore()
