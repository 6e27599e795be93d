/*
 * Carries a push without arguments, so a listener learns only that it happened.
 */
import { push } from '../operations'

export const reload = {
  onBlockedWhileRecording: push.disposer<[]>('reload:blocked-while-recording'),
}
