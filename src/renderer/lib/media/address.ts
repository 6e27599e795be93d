import { MEDIA_ROOT } from '@shared/recordings/media-address'

export function isLocalMediaAddress(address: string): boolean {
  return address.startsWith(MEDIA_ROOT) || address.startsWith(location.origin + MEDIA_ROOT)
}
