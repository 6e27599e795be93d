import { logFailure } from '@renderer/lib/desktop'
import { onSavesChange } from '@renderer/lib/recording/save-heartbeat'
import { isBusy, resumeRow, useRecoveryStates } from '@renderer/meeting/recovery/recover'
import { listRecoverables, type Recoverable } from '@renderer/meeting/recovery/recoverables'
import { useEffect, useState } from 'react'

/** Scans at mount and whenever a save begins or ends. A failed scan leaves the last rows. */
export function useRecoverables(): Recoverable[] {
  const [rows, setRows] = useState<Recoverable[]>([])
  const states = useRecoveryStates()

  useEffect(() => {
    let latestScan = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    async function scan() {
      const thisScan = ++latestScan
      const gone = Object.entries(useRecoveryStates.getState()).filter(([, state]) => state?.type === 'gone')
      const found = await listRecoverables().catch(logFailure('[RecoveryBanner] Failed to scan for orphans:'))
      for (const row of found?.rows ?? []) await resumeRow(row)
      if (!found || thisScan !== latestScan) return
      // The scan leaves out a recording while it is being saved, but its row is to stay until that has ended.
      const isKept = ({ id }: Recoverable) =>
        isBusy(useRecoveryStates.getState()[id]) && !found.rows.some((row) => row.id === id)
      setRows((shown) => [...found.rows, ...shown.filter(isKept)].sort((a, b) => b.createdAt - a.createdAt))
      // This scan knows of them. Should one come back, as a save that fails again does, it is offered.
      useRecoveryStates.setState(Object.fromEntries(gone.map(([id]) => [id, undefined])))
      clearTimeout(timer)
      if (found.rescanAt) timer = setTimeout(scan, found.rescanAt - Date.now())
    }
    void scan()
    const stops = [
      onSavesChange(scan),
      useRecoveryStates.subscribe((states, previous) => hasRowEnded(states, previous) && scan()),
    ]
    return () => {
      latestScan++
      clearTimeout(timer)
      for (const stop of stops) stop()
    }
  }, [])

  return rows.filter(({ id }) => states[id]?.type !== 'gone')
}

type States = ReturnType<typeof useRecoveryStates.getState>

function hasRowEnded(states: States, previous: States): boolean {
  return Object.keys(previous).some((id) => isBusy(previous[id]) && !isBusy(states[id]))
}
