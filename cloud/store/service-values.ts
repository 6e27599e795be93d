import type { Store } from './store'

/** What the service remembers about itself. */
type ServiceValue = 'signing_key' | 'web_port' | 'api_port' | 'trash_counted_at' | 'repaired_at' | `digest:${string}`

export function getServiceValue(store: Store, name: ServiceValue): string | undefined {
  return store.get<{ value: string }>('SELECT value FROM service_values WHERE name = ?', name)?.value
}

export function setServiceValue(store: Store, name: ServiceValue, value: string): void {
  store.run('INSERT OR REPLACE INTO service_values (name, value) VALUES (?, ?)', name, value)
}

/** Where the person's browser finds the service's pages. */
export function webUrlOf(store: Store): string {
  return `http://localhost:${getServiceValue(store, 'web_port')}`
}
