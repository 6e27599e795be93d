/*
 * Announces changes of reachability; the present state cannot be asked for here.
 */
import { push } from '../operations'

export const network = {
  onReachabilityChanged: push.disposer<[state: { isReachable: boolean }]>('network:reachability-changed'),
}
