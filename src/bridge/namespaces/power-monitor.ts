/*
 * Carries suspend, resume, lock and unlock events to a page, each with a number in `at`.
 */
import { push } from '../operations'

export const powerMonitor = {
  subscribe:
    push.disposer<[change: { event: 'suspend' | 'resume' | 'lock-screen' | 'unlock-screen'; at: number }]>(
      'power-monitor:event',
    ),
}
