/*
 * Connects two kinds of media address to files in the recordings folder. Each lookup goes from the
 * asking user and an id to a database row, then through parseOwnPath to a file that exists; the
 * returned function stops both together.
 */
import { getSession, getSessionsMentioning } from '@main/database/uploads/recording-sessions'
import { existingFile, parseOwnPath } from '@main/files/own-folders'
import { combineStops } from '@main/lifecycle'
import { serveMedia } from '@main/offline/recordings/audio/serve-media'
import type { Unsubscribe } from '@shared/events'
import { parseScreenshots } from './screenshot-list'

/** The films and screenshots of screen recordings, for the pages that show them. */
export function serveScreenMedia(): Unsubscribe {
  return combineStops(
    serveMedia('recording', (db, userId, { sessionId }) => {
      const session = getSession(db, userId, sessionId)
      // A discarded session yields null even if its row still names a film.
      return session?.status === 'discarded' ? null : existingFile(parseOwnPath(session?.mp4_path, ['recordings']))
    }),
    serveMedia('screenshot', (db, userId, { screenshotId }) => {
      // Several sessions may mention the id, so their lists are joined and searched for the exact
      // one.
      const shots = getSessionsMentioning(db, userId, screenshotId).flatMap(parseScreenshots)
      const shot = shots.find(({ id }) => id === screenshotId)
      return existingFile(parseOwnPath(shot?.filePath, ['recordings']))
    }),
  )
}
