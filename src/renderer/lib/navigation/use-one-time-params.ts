/**
 * Values that one page passes to the next. They are removed from the history entry before they are used,
 * so that Back or a reload never asks a question again or opens the microphone.
 */
import { isRecord } from '@shared/json'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { isLeavingPage } from './page-history'

interface ParamNames {
  /** Members of the navigation state. */
  state?: readonly string[]
  /** Parameters of the query that count once. */
  query?: readonly string[]
}

type OneTimeParams = Record<string, unknown>

/** The entries that the person left before their values were out of them. */
const usedAndLeft = new Set<string>()

/** Calls `act` once for every navigation that carries any of the named values. */
export function useOneTimeParams(names: ParamNames, act: (values: OneTimeParams) => void): void {
  const location = useLocation()
  const navigate = useNavigate()
  const lastConsumed = useRef<typeof location>(null)

  const consume = useEffectEvent((arrival: typeof location) => {
    const { values, state, search } = split(arrival, names)
    if (Object.keys(values).length === 0) return
    const isUsed = usedAndLeft.delete(arrival.key)
    // Whoever is on the way to another page must not be called back.
    if (isLeavingPage(arrival.pathname)) usedAndLeft.add(arrival.key)
    else void navigate({ pathname: arrival.pathname, search, hash: arrival.hash }, { replace: true, state })
    if (!isUsed) act(values)
  })

  useEffect(() => {
    if (lastConsumed.current === location) return
    lastConsumed.current = location
    consume(location)
  }, [location])
}

function split(location: { state: unknown; search: string }, names: ParamNames) {
  const values: OneTimeParams = {}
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
