import type { Variant } from '@jellybrick/dbus-next'
import type { Unsubscribe } from '@shared/events'
import type { MenuItem } from '../../api'
import type { Address, Bus } from '../bus'

export const MENU_PATH = '/MenuBar'
const ROOT_ID = 0

interface Entry {
  item: MenuItem
  childIds: number[]
}

type Properties = Record<string, Variant>
type Layout = [id: number, properties: Properties, children: Variant[]]
type MenuEvent = [id: number, type: string]

/** The menu of a tray icon, which the panel draws from our description (dbusmenu). */
export class TrayMenu {
  #entries = new Map<number, Entry>([[ROOT_ID, { item: { submenu: [] }, childIds: [] }]])
  #appearance = '[]'
  #firstId = 1
  #revision = 1
  #announceChange: (() => void) | null = null

  constructor(private readonly onWillShow: () => void) {}

  /** A menu that looks different gets new ids, so that a click on the old one never runs another entry. */
  set(items: MenuItem[]): void {
    const appearance = JSON.stringify(items)
    const hasChanged = appearance !== this.#appearance
    if (hasChanged) this.#firstId += this.#entries.size
    this.#appearance = appearance
    this.#entries = numberEntries(items, this.#firstId)
    if (!hasChanged) return
    this.#revision += 1
    this.#announceChange?.()
  }

  serve(bus: Bus, service: string): Unsubscribe {
    const address: Address = { service, path: MENU_PATH, interface: 'com.canonical.dbusmenu' }
    const propertiesOf = (id: number) => describe(bus, this.#entries.get(id)?.item ?? {})
    const layoutOf = (id: number, depth: number): Layout => {
      const childIds = depth === 0 ? [] : (this.#entries.get(id)?.childIds ?? [])
      return [id, propertiesOf(id), childIds.map((child) => bus.variant('(ia{sv}av)', layoutOf(child, depth - 1)))]
    }
    const groupProperties = (ids: number[]) =>
      [...this.#entries.keys()].filter((id) => ids.length === 0 || ids.includes(id)).map((id) => [id, propertiesOf(id)])
    const handleGroup = (events: MenuEvent[]) => {
      for (const [id, type] of events) this.#handle(id, type)
      return []
    }

    this.#announceChange = () => bus.emit(address, 'LayoutUpdated', 'ui', this.#revision, ROOT_ID)
    const stop = bus.serve(address, {
      properties: {
        Version: { signature: 'u', get: () => 3 },
        Status: { signature: 's', get: () => 'normal' },
        TextDirection: { signature: 's', get: () => 'ltr' },
        IconThemePath: { signature: 'as', get: () => [] },
      },
      methods: {
        GetLayout: {
          takes: 'iias',
          gives: 'u(ia{sv}av)',
          run: (id: number, depth: number) => [this.#revision, layoutOf(id, depth)],
        },
        GetGroupProperties: { takes: 'aias', gives: 'a(ia{sv})', run: groupProperties },
        Event: { takes: 'isvu', run: (id: number, type: string) => this.#handle(id, type) },
        EventGroup: { takes: 'a(isvu)', gives: 'ai', run: handleGroup },
        AboutToShow: { takes: 'i', gives: 'b', run: (id: number) => this.#prepare([id]).length > 0 },
        AboutToShowGroup: { takes: 'ai', gives: 'aiai', run: (ids: number[]) => [this.#prepare(ids), []] },
      },
    })
    return () => {
      this.#announceChange = null
      stop()
    }
  }

  /** Returns the menus that the panel has to read again before it shows them. */
  #prepare(ids: number[]): number[] {
    const revision = this.#revision
    if (ids.includes(ROOT_ID)) this.onWillShow()
    return this.#revision === revision ? [] : [ROOT_ID]
  }

  #handle(id: number, type: string): void {
    const item = this.#entries.get(id)?.item
    if (type === 'clicked' && item?.enabled !== false) item?.click?.()
  }
}

function numberEntries(items: MenuItem[], firstId: number): Map<number, Entry> {
  const entries = new Map<number, Entry>()
  let nextId = firstId
  const add = (item: MenuItem, id: number): number => {
    entries.set(id, { item, childIds: (item.submenu ?? []).map((child) => add(child, nextId++)) })
    return id
  }
  add({ submenu: items }, ROOT_ID)
  return entries
}

function describe(bus: Bus, item: MenuItem): Properties {
  if (item.type === 'separator') return { type: bus.variant('s', 'separator') }
  return {
    // A single underscore would mark the next letter as the entry's key. The bus takes no zero byte in a text.
    label: bus.variant('s', (item.label ?? '').replaceAll('_', '__').replaceAll('\0', '')),
    enabled: bus.variant('b', item.enabled !== false),
    ...(item.submenu && { 'children-display': bus.variant('s', 'submenu') }),
  }
}
