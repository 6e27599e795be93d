import { planned } from '../../operations'

export const offlineHardware = {
  detect: planned.request<() => { hasAccelerator: boolean }>('offline:hardware:detect'),
}
