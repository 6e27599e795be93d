/**
 * What one page hands to the next. It leaves the history entry before anybody acts on it,
 * so that Back or a reload never asks a question again or opens the microphone.
 */
import { isRecord } from '@shared/json'
import { stagingIdOf } from '@shared/recordings/ids'
import { useEffect, useEffectEvent, useRef } from 'react'
import { type NavigateFunction, useLocation, useNavigate } from 'react-router'

export interface HandOverNames {
  /** Members of the navigation state. */
  state?: readonly string[]
  /** Parameters of the query that count once. */
  query?: readonly string[]
}

export type HandedOver = Record<string, unknown>

/** Calls `act` once for every arrival that carries any of the named values. */
export function useHandOver(names: HandOverNames, act: (values: HandedOver) => void): void {
  const location = useLocation()
  const navigate = useNavigate()
  const takenFrom = useRef<typeof location>(null)

  const take = useEffectEvent((arrival: typeof location) => {
    const { values, state, search } = split(arrival, names)
    if (Object.keys(values).length === 0) return
    void navigate({ pathname: arrival.pathname, search, hash: arrival.hash }, { replace: true, state })
    act(values)
  })

  useEffect(() => {
    if (takenFrom.current === location) return
    takenFrom.current = location
    take(location)
  }, [location])
}

function split(location: { state: unknown; search: string }, names: HandOverNames) {
  const values: HandedOver = {}
  const state = isRecord(location.state) ? { ...location.state } : {}
  const query = new URLSearchParams(location.search)
  for (const name of names.state ?? []) {
    if (name in state) values[name] = state[name]
    delete state[name]
  }
  for (const name of names.query ?? []) {
    if (query.has(name)) values[name] = query.get(name)
    query.delete(name)
  }
  return { values, state: Object.keys(state).length > 0 ? state : null, search: query.toString() }
}

/** What the reader takes once when it opens. */
export interface ReaderHandOver {
  /** The list it was opened from, for Next, Previous and the way back. */
  readerList?: { items: { id: string }[]; backTo: string; label?: string }
  askQuestion?: string
  /** In seconds. */
  startTime?: number
}

/** The reader's address for a cloud id or a local id of either form. */
export function recordingHref(id: string): string {
  const stagingId = stagingIdOf(id)
  return stagingId ? `/transcript/local/${encodeURIComponent(stagingId)}` : `/transcripts/${encodeURIComponent(id)}`
}

/** How every list opens the reader. */
export function openRecording(navigate: NavigateFunction, id: string, handOver?: ReaderHandOver): void {
  void navigate(recordingHref(id), { state: handOver })
}
