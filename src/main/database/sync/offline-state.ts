import { type Db, execute, selectValue } from '../statements'

/** Only for a real reply of the cloud service. */
export function recordHealthCheckOk(db: Db, timeMs: number): void {
  execute(db, 'UPDATE desktop_offline_state SET last_health_check_ok_at = ? WHERE id = 1', timeMs)
}

export function getLastHealthCheckOk(db: Db): number | null {
  return selectValue(db, 'SELECT last_health_check_ok_at FROM desktop_offline_state')
}
