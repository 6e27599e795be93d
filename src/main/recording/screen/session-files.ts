/** Where the files of a screen recording lie. Each recording has a folder of its own. */
import { statSync } from 'node:fs'
import { dirname, join, parse } from 'node:path'
import { getOwnFolder, type OwnPath, parseOwnPath } from '@main/files/own-folders'
import { createLogger } from '@node/log'

const log = createLogger('ScreenRecordingManager')

/** Lists the files of a picture that was recorded in parts, as ffmpeg joins them. */
export const PICTURE_PARTS_FILE = 'recording-native.ffconcat'

export function getSessionsFolder(): string {
  return join(getOwnFolder('recordings'), 'temp')
}

/** The folder, when it is one that we may delete; null for any other that a row names. */
export function ownedTempDir(folder: string | null): OwnPath | null {
  const own = parseOwnPath(folder, ['recordings'])
  return own && dirname(own) === parseOwnPath(getSessionsFolder(), ['recordings']) ? own : null
}

export function hasBytes(path: string | null | undefined): path is string {
  return Boolean(path) && (statSync(path as string, { throwIfNoEntry: false })?.size ?? 0) > 0
}

/** Where the sound of a film lies, once it was recorded or taken out of the film. */
export function soundPathOf(filmPath: string): string {
  const { dir, name } = parse(filmPath)
  return join(dir, `${name}-audio.webm`)
}

/** The ending of the file that the page's recorder fills. */
export function deriveContainerExtension(mimeType: string): 'mp4' | 'webm' {
  const type = mimeType.toLowerCase()
  if (/^(video|audio)\/mp4/.test(type)) return 'mp4'
  if (!/^(video|audio)\/webm/.test(type)) log.warn(`Unknown recording type "${mimeType}"; the file is taken as .webm`)
  return 'webm'
}
