import { planned } from '../../operations'

export const offlineHardware = {
  detect: planned.request('offline:hardware:detect'),
}
