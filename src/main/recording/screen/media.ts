import { existsSync } from 'node:fs'
import { getSession, getSessionsMentioning } from '@main/database/uploads/recording-sessions'
import { parseOwnPath } from '@main/files/own-folders'
import { combineStops } from '@main/lifecycle'
import { serveMedia } from '@main/offline/recordings/audio/serve-media'
import type { Unsubscribe } from '@shared/events'
import { parseScreenshots } from './screenshot-list'

/** The films and screenshots of screen recordings, for the pages that show them. */
export function serveScreenMedia(): Unsubscribe {
  return combineStops(
    serveMedia('recording', (db, userId, { sessionId }) => {
      const session = getSession(db, userId, sessionId)
      return session?.status === 'discarded' ? null : existingFile(session?.mp4_path)
    }),
    serveMedia('screenshot', (db, userId, { screenshotId }) => {
      const shots = getSessionsMentioning(db, userId, screenshotId).flatMap(parseScreenshots)
      return existingFile(shots.find(({ id }) => id === screenshotId)?.filePath)
    }),
  )
}

function existingFile(path: string | null | undefined): string | null {
  const own = parseOwnPath(path, ['recordings'])
  return own && existsSync(own) ? own : null
}
