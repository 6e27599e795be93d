/** The list that the reader was opened from, and the way back out of the reader. */

import { isUnder } from '@renderer/lib/navigation/paths'
import { PLACES, type PlaceId } from '@renderer/lib/navigation/places'
import { isNonEmptyText, isRecord } from '@shared/json'
import { presentIdOf } from './moved'

interface ReaderList {
  items: { id: string }[]
  /** The list's address. */
  backTo: string
  /** The list's name, such as a collection's. */
  label: string | null
}

export interface Neighbours {
  /** Counted from 1; 0 when the recording is not in the list. */
  position: number
  total: number
  previous: string | null
  next: string | null
}

interface BackTarget {
  href: string
  /** The list it was opened from, the list of all recordings, or the page before this one. */
  place: 'list' | 'all' | 'previous'
  label: string | null
}

export interface BackWay extends BackTarget {
  /** One step back in history instead of a new entry, so that the earlier page finds its place again. */
  viaHistory: boolean
  /** What the button calls the page before this one. */
  previousKey: PlaceId | null
}

/** Reads the navigation state, which may come from anywhere: only an address of the application is a way back. */
export function readReaderList(state: unknown): ReaderList | null {
  const list = isRecord(state) ? state.readerList : null
  if (!isRecord(list) || !Array.isArray(list.items) || !isOwnAddress(list.backTo)) return null
  const items = list.items.filter((item) => isRecord(item) && isNonEmptyText(item.id))
  const label = isNonEmptyText(list.label) && list.label.trim() ? list.label : null
  return items.length > 0 ? { items, backTo: list.backTo, label } : null
}

function isOwnAddress(value: unknown): value is string {
  return typeof value === 'string' && /^\/(?!\/)/.test(value)
}

export function neighbours(list: ReaderList | null, id: string): Neighbours {
  const items = list?.items ?? []
  const index = items.findIndex((item) => presentIdOf(item.id) === id)
  const idAt = (at: number) => (index >= 0 && items[at]?.id) || null
  return { position: index + 1, total: items.length, previous: idAt(index - 1), next: idAt(index + 1) }
}

function backTarget(state: unknown): BackTarget {
  const list = readReaderList(state)
  return list
    ? { href: list.backTo, place: 'list', label: list.label }
    : { href: PLACES.all.href, place: 'all', label: null }
}

export function readerBackWay(state: unknown, previousAddress: string | null): BackWay {
  const target = { ...backTarget(state), viaHistory: false, previousKey: null }
  if (target.place === 'list') return { ...target, viaHistory: previousAddress === target.href }
  if (!previousAddress) return target
  if (pathOf(previousAddress) === PLACES.all.href) return { ...target, viaHistory: true }
  return {
    href: previousAddress,
    place: 'previous',
    label: null,
    viaHistory: true,
    previousKey: placeAt(previousAddress),
  }
}

function placeAt(address: string): PlaceId | null {
  const path = pathOf(address)
  const roots = Object.entries(PLACES).filter(([, { href }]) => !href.includes('?'))
  const found = roots.find(([, { href }]) => (href === '/' ? path === '/' : isUnder(path, href)))
  return (found?.[0] as PlaceId | undefined) ?? null
}

function pathOf(address: string): string {
  return address.split('?')[0] ?? address
}
