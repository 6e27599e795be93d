import type { MessageKey } from '@renderer/lib/i18n'
import type { Look } from './looks'

export const LOOK_NAMES: Record<Look, MessageKey<'settings'>> = {
  paper: 'lookPaper',
  cloud: 'lookCloud',
  ocean: 'lookOcean',
  graphite: 'lookGraphite',
  midnight: 'lookMidnight',
  amber2: 'lookAmberSlate',
}
