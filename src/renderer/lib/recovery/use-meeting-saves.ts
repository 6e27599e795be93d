/*
 * Gives a component the current list of meeting saves, cut down to what a display needs. The list
 * is read afresh on each change event, and once a second while it holds anything.
 */
import { listSaves, onSavesChange, type SaveEntry } from '@renderer/lib/recording/save-heartbeat'
import { SECOND } from '@shared/time/durations'
import { useEffect, useState } from 'react'

export interface SaveSnapshot extends Pick<SaveEntry, 'id' | 'title' | 'phase' | 'startedAt'> {
  updatedAt: number
}

function saveSnapshots(entries: SaveEntry[]): SaveSnapshot[] {
  return entries.map(({ id, title, phase, startedAt, doneAt }) => ({
    id,
    title,
    phase,
    startedAt,
    updatedAt: doneAt ?? startedAt,
  }))
}

const readSnapshots = () => saveSnapshots(listSaves())

export function useMeetingSaves(): SaveSnapshot[] {
  const [saves, setSaves] = useState(readSnapshots)
  // The timer depends on this flag and not on the array, which is new on each read and would
  // restart the interval every second.
  const hasSaves = saves.length > 0

  useEffect(() => onSavesChange(() => setSaves(readSnapshots())), [])
  useEffect(() => {
    if (!hasSaves) return
    // No event fires when a heartbeat stops.
    const ticker = setInterval(() => setSaves(readSnapshots()), SECOND)
    return () => clearInterval(ticker)
  }, [hasSaves])
  return saves
}
