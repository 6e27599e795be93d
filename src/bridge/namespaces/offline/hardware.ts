import type { HardwareProfile } from '@shared/models/hardware'
import { request } from '../../operations'

export const offlineHardware = {
  /** Never rejects: what could not be probed is `undetermined`. */
  detect: request<() => HardwareProfile>('offline:hardware:detect'),
}
