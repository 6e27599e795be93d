/*
 * Connects one stall watchdog to the app: its reports go to the log and the windows, the pause
 * comes from the recording state, and the free space from the drive that holds the folder.
 */
import { statfs } from 'node:fs/promises'
import { parse } from 'node:path'
import { recording } from '@bridge/namespaces/recording'
import { broadcast } from '@main/window/push'
import { createLogger } from '@node/log'
import { getRecordingState } from '../state'
import { WavWriterStallWatchdog } from './stall-watchdog'

const log = createLogger('Recording')

/** Tells every window when the session's backup stalls, and when it goes on. */
export function watchForStalls(sessionId: string, folder: string): WavWriterStallWatchdog {
  return new WavWriterStallWatchdog(sessionId, {
    broadcastStalled(report) {
      log.warn('main: WAV backup writer stalled', JSON.stringify(report))
      // A relative folder has an empty root, which is sent as null.
      broadcast(recording.onWavWriterStalled, { ...report, driveRoot: parse(folder).root || null })
    },
    broadcastRecovered: (report) => broadcast(recording.onWavWriterRecovered, report),
    isPaused: () => getRecordingState().paused === true,
    // Both numbers are needed, as `bavail` counts blocks: 1,000 blocks of 4,096 bytes are
    // 4,096,000 bytes.
    probeDiskFree: () => statfs(folder).then(({ bavail, bsize }) => bavail * bsize),
  })
}
