import type { SalvageReport } from '@shared/salvage-report'
import { push, request } from '../operations'

export interface OfflineInitFailure {
  message: string
  at: number
}

/** What the rebuild of a damaged database did; kept until the person has seen it. */
export interface DbRecoveryNotice extends SalvageReport {
  backupPath: string
  salvageComplete: boolean
}

export const app = {
  getSystemLanguages: request<() => { locale: string; preferred: string[] }>('app:get-system-languages'),
  isDbUnavailable: request<() => boolean>('app:db-unavailable'),
  /** A query has met damage in this run; the next start repairs it. */
  isDbDamaged: request<() => boolean>('app:is-db-damaged'),
  onDbDamaged: push.disposer<[]>('app:db-damaged'),
  isElevated: request<() => boolean>('app:is-elevated'),
  isWindowsStore: request<() => boolean>('app:is-windows-store'),
  /** Asks first while something records. */
  quit: request<() => void>('app:quit'),
  relaunch: request<() => void>('app:relaunch'),
  getOfflineInitFailure: request<() => OfflineInitFailure | null>('app:offline-init-failure'),
  getDbRecoveryNotice: request<() => DbRecoveryNotice | null>('app:db-recovery-notice'),
  clearDbRecoveryNotice: request<() => void>('app:clear-db-recovery-notice'),
}
