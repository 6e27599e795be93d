/*
 * Defines the texts that tell a person why live transcription did not start or has ended, in the
 * 'desktop' group of words. Where the person can do something about it, such as signing in again
 * or ending another recording, the text says so.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Keep the two texts for a lost connection apart: `streamCloseLostCheck` sends the person to their
 * internet connection, `streamCloseLost` blames nothing.
 */
export const relayWords = defineWords('desktop', {
  streamCreateSessionFailed: 'Live transcription could not start. Try again.',
  streamCloseMaxDuration: 'The recording reached the longest time for live transcription.',
  streamCloseInactivity: 'Live transcription ended because no sound arrived.',
  streamCloseExpired: 'The live session has expired. Start a new recording.',
  streamCloseSessionEnded: 'The live session has ended.',
  streamCloseTooMany: 'Too many live recordings are running. End one and try again.',
  streamCloseAuth: 'Live transcription could not confirm who you are. Sign in again.',
  streamCloseAccessDenied: 'Live transcription refused this recording.',
  streamCloseNormal: 'Live transcription has ended.',
  streamCloseServerDisconnected: 'The cloud closed the connection.',
  streamCloseError: 'The connection to live transcription failed.',
  streamCloseLostCheck: 'The connection was lost. Check your internet connection.',
  streamCloseServerError: 'Live transcription failed in the cloud.',
  streamCloseUnavailable: 'Live transcription is not available right now. Try again in a moment.',
  streamCloseLost: 'The connection was lost.',
})
