import type { CloudAddresses } from '@shared/launch-values'

/** `certificate` is that of the service on this computer: the only one our client then accepts. */
export interface CloudLocation extends CloudAddresses {
  certificate?: string
}

let location: CloudLocation | null = null

export function setCloudLocation(next: CloudLocation): void {
  location = next
}

export function getCloudLocation(): CloudLocation {
  if (!location) throw new Error('The cloud service has no address yet')
  return location
}

export function getCloudAddresses(): CloudAddresses {
  const { apiUrl, webUrl } = getCloudLocation()
  return { apiUrl, webUrl }
}
