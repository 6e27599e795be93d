/*
 * Gives each look the message key of its name; the Record type rejects a look without one.
 */
import type { MessageKey } from '@renderer/lib/i18n'
import type { Look } from './looks'
import type { lookWords } from './words'

export const LOOK_NAMES: Record<Look, MessageKey<typeof lookWords>> = {
  paper: 'lookPaper',
  cloud: 'lookCloud',
  ocean: 'lookOcean',
  graphite: 'lookGraphite',
  midnight: 'lookMidnight',
  amber2: 'lookAmberSlate',
}
