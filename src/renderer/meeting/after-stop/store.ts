/** The recordings that were stopped in this window, and how far each has come since. */
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { isSameRecording } from '@shared/recordings/ids'
import type { Seconds } from '@shared/time/durations'
import { create } from 'zustand'

export type AfterStopEngine = 'local' | 'cloud'

/** `pending`: the person asked for it again. `skipped`: the person skipped it, or none will come. */
type TrackedSummary = 'pending' | 'writing' | 'ready' | 'failed' | 'skipped'

export interface AfterStopEntry {
  meetingSessionId: string
  engine: AfterStopEngine
  title: string
  durationSec: Seconds
  /** Absent for a recording that was stopped elsewhere or earlier. */
  stoppedAt?: number
  /** When its save last told something, which may be long after Stop. */
  savingAt?: number
  transcriptId?: string
  /** Absent while it is being saved. */
  audio?: 'saved' | 'failed'
  summary?: TrackedSummary
  /** The enhanced notes. Absent when there is nothing to wait for or to try again. */
  notes?: 'writing' | 'failed'
  /** The notification of the summary was sent, or found needless. */
  notified?: boolean
  dismissed?: boolean
}

type Entries = Record<string, AfterStopEntry>

interface AfterStopStore {
  /** By meeting session id. */
  entries: Entries
  begin(stopped: Pick<AfterStopEntry, 'meetingSessionId' | 'engine' | 'title' | 'durationSec' | 'stoppedAt'>): void
  /** Does nothing for a meeting without an entry. */
  update(meetingSessionId: string, changes: Partial<AfterStopEntry>): void
  dismiss(transcriptId: string): void
  /** Notes what a visit to a recording chose. Creates the entry when this window has none. */
  track(visited: Required<Pick<AfterStopEntry, 'transcriptId' | 'engine' | 'durationSec' | 'summary'>>): void
}

export const useAfterStopStore = create<AfterStopStore>((set, get) => {
  const put = (entry: AfterStopEntry) => set({ entries: { ...get().entries, [entry.meetingSessionId]: entry } })
  return {
    entries: {},
    begin: (stopped) => put({ ...stopped, stoppedAt: stopped.stoppedAt ?? Date.now() }),
    update(meetingSessionId, changes) {
      const entry = get().entries[meetingSessionId]
      if (entry) put({ ...entry, ...changes })
    },
    dismiss(transcriptId) {
      const entry = findAfterStopEntry(get().entries, transcriptId)
      if (entry) put({ ...entry, dismissed: true })
    },
    track(visited) {
      const entry = findAfterStopEntry(get().entries, visited.transcriptId)
      if (entry) put({ ...entry, summary: visited.summary })
      else put({ ...visited, meetingSessionId: visited.transcriptId, title: '', audio: 'saved' })
    },
  }
})

export function findAfterStopEntry(entries: Entries, transcriptId: string): AfterStopEntry | null {
  return Object.values(entries).find((entry) => isSameRecording(entry.transcriptId, transcriptId)) ?? null
}

onSignOutCleanup(() => useAfterStopStore.setState({ entries: {} }))
