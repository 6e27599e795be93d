import { desktop, logFailure } from '@renderer/lib/desktop'
import { onSavesChange } from '@renderer/lib/recording/save-heartbeat'
import { beginRecoverableCount } from '@renderer/lib/recovery/count'
import { detectDisappearedRecords, isDiskWavKind, type VanishedRecord } from '@renderer/lib/recovery/presence'
import { isInUse } from '@renderer/lib/recovery/recoverable-shapes'
import { isBusy, isDealtWith, useRecoveryStates } from '@renderer/lib/recovery/row-states'
import { countWaiting } from '@renderer/lib/recovery/scan'
import { isSessionStoredOnServer } from '@renderer/lib/recovery/stored-on-server'
import { useEffect, useRef, useState } from 'react'
import { resumeRow } from './recover'
import { type ListedRecoverables, listRecoverables, type Recoverable } from './recoverables'

interface Scanned {
  rows: Recoverable[]
  /** Recordings whose sound is gone, and not by the person's doing. */
  vanished: VanishedRecord[]
}

/**
 * Scans at mount, when the window is looked at again, and whenever a save begins or ends. A failed scan leaves the last
 * rows. `rows` is null until the first one has ended.
 */
export function useRecoverables() {
  const [shown, setShown] = useState<Scanned | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const states = useRecoveryStates()
  const rescan = useRef(async () => {})

  useEffect(() => {
    let latestScan = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    let last: Scanned = { rows: [], vanished: [] }

    async function scan() {
      const thisScan = ++latestScan
      const showCount = beginRecoverableCount()
      const gone = Object.entries(useRecoveryStates.getState()).filter(([, state]) => state?.type === 'gone')
      const found = await listRecoverables().catch(logFailure('[Recovery] the scan failed:'))
      for (const row of found?.rows ?? []) await resumeRow(row)
      const disappeared = found ? await findDisappeared(last.rows, found) : []
      if (thisScan !== latestScan) return
      setFailed(!found)
      if (!found) return
      // The scan leaves out a recording while it is being saved, but its row is to stay until that has ended.
      const isKept = ({ rowKey }: Recoverable) =>
        isBusy(useRecoveryStates.getState()[rowKey]) && !found.rows.some((row) => row.rowKey === rowKey)
      // Backups are reported by each scan, files only by the one that misses them.
      const isStillGone = ({ kind, sessionId }: VanishedRecord) =>
        isDiskWavKind(kind) && !found.wavSessionIds.includes(sessionId)
      last = {
        rows: [...found.rows, ...last.rows.filter(isKept)].sort((a, b) => b.createdAtMs - a.createdAtMs),
        vanished: [...found.vanished, ...disappeared, ...last.vanished.filter(isStillGone)],
      }
      setShown(last)
      // This scan knows of them. Should one come back, as a save that fails again does, it is offered.
      useRecoveryStates.setState(Object.fromEntries(gone.map(([key]) => [key, undefined])))
      showCount(countWaiting(found.rows))
      clearTimeout(timer)
      if (found.rescanAt) timer = setTimeout(scan, found.rescanAt - Date.now())
    }

    const scanWhenVisible = () => document.visibilityState === 'visible' && void scan()
    const listening = new AbortController()
    window.addEventListener('focus', scanWhenVisible, { signal: listening.signal })
    document.addEventListener('visibilitychange', scanWhenVisible, { signal: listening.signal })
    const stops = [
      () => listening.abort(),
      onSavesChange(scan),
      useRecoveryStates.subscribe((states, previous) => hasRowEnded(states, previous) && scan()),
    ]
    rescan.current = scan
    void scan()
    return () => {
      latestScan++
      clearTimeout(timer)
      for (const stop of stops) stop()
    }
  }, [])

  return {
    rows: shown?.rows.filter(({ rowKey }) => states[rowKey]?.type !== 'gone') ?? null,
    vanished: shown?.vanished ?? [],
    hasFailed,
    rescan: () => rescan.current(),
  }
}

type States = ReturnType<typeof useRecoveryStates.getState>

function hasRowEnded(states: States, previous: States): boolean {
  return Object.keys(previous).some((key) => isBusy(previous[key]) && !isBusy(states[key]))
}

/** A WAV that another window saved or recovered has not disappeared. */
async function findDisappeared(before: Recoverable[], found: ListedRecoverables): Promise<VanishedRecord[]> {
  const states = useRecoveryStates.getState()
  const dealtWith = Object.keys(states).filter((key) => isDealtWith(states[key]))
  const records = detectDisappearedRecords(before, [...found.wavSessionIds, ...found.rows.map(keyOf)], dealtWith)
  const areLost = await Promise.all(
    records.map(async ({ rowKey, sessionId }) => {
      if (isInUse(sessionId) || isSessionStoredOnServer(sessionId)) return false
      const row = before.find((row) => row.rowKey === rowKey)
      const path = row && 'wav' in row ? row.wav.filePath : ''
      return (await desktop.offline.hub.savedJobForRecording(path).catch(() => null))?.status !== 'completed'
    }),
  )
  return records.filter((_, index) => areLost[index])
}

function keyOf({ rowKey }: Recoverable): string {
  return rowKey
}
