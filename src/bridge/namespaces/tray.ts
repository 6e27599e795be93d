/*
 * Joins the tray and the recording page in both directions. A toggle from the tray or the global
 * shortcut reaches one listener, and the page sends its recording and finalizing states back one
 * way, without an answer.
 */
import type * as z from 'zod'
import { oneWay, push } from '../operations'
import type * as schemas from '../schemas/tray'

export type FinalizingState = z.infer<typeof schemas.finalizingState>

/** The global shortcut's way to the same listener as the tray's. */
export const hotkeyToggleRecording = push.replace<[]>('hotkey:toggle-recording')

export const tray = {
  onToggleRecording: push.replace<[]>('tray:toggle-recording', { alsoOn: hotkeyToggleRecording.channel }),
  updateRecordingState: oneWay<(isRecording: boolean) => void>('tray:update-recording'),
  updateFinalizingState: oneWay<(state: FinalizingState) => void>('tray:update-finalizing'),
}
