import { Emitter, type Unsubscribe } from '@shared/events'
import type { CloudAddresses } from '@shared/launch-values'

/** `certificate` is that of the service on this computer: the only one our client then accepts. */
interface CloudLocation extends CloudAddresses {
  certificate?: string
  /** Shared with the service on this computer, which opens its pages only for whoever knows it. */
  secret?: string
  /** The data folder of the service on this computer. */
  dataDir?: string
}

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

const events = new Emitter<{ located: [hasMoved: boolean] }>()
let location: CloudLocation | null = null

export function setCloudLocation(next: CloudLocation): void {
  const hasMoved = next.apiUrl !== location?.apiUrl || next.webUrl !== location.webUrl
  location = next
  events.emit('located', hasMoved)
}

/** Whenever the service on this computer has started, which after a crash may be on other ports. */
export function onCloudLocated(listener: (hasMoved: boolean) => void): Unsubscribe {
  return events.on('located', listener)
}

export function findCloudLocation(): CloudLocation | null {
  return location
}

export function getCloudLocation(): CloudLocation {
  if (!location) throw new Error('The cloud service has no address yet')
  return location
}

export function getCloudAddresses(): CloudAddresses {
  const { apiUrl, webUrl } = getCloudLocation()
  return { apiUrl, webUrl }
}

export function isLoopback(url: URL): boolean {
  return LOOPBACK_HOSTS.includes(url.hostname)
}
