/** The addresses under which pages show and play what is kept on this computer. No page writes one by hand. */

export const MEDIA_ROOT = '/media/'

/** Things are named by their ids, never by a path: the main process looks the file up for the signed-in user. */
export type LocalMedia =
  | { kind: 'transcript'; transcriptId: string }
  | { kind: 'staging'; stagingId: string }
  | { kind: 'recording'; sessionId: string }
  | { kind: 'screenshot'; screenshotId: string }
  | { kind: 'staging-shot'; stagingId: string; shotId: string }

/** `version` is anything that changes with the file, after a trim for example, so that a player loads it again. */
export function mediaAddress(media: LocalMedia, version?: string | number): string {
  const path = MEDIA_ROOT + [media.kind, ...idsOf(media)].map(encodeURIComponent).join('/')
  return version === undefined ? path : `${path}?v=${encodeURIComponent(version)}`
}

/** The id in the path of a recording's sound, or null when it is missing or could lead somewhere else. */
export function parseAudioId(path: string, kind: 'transcript' | 'staging'): string | null {
  const prefix = `${MEDIA_ROOT}${kind}/`
  try {
    const id = path.startsWith(prefix) ? decodeURIComponent(path.slice(prefix.length)) : ''
    return id && !/[/\\]|\.\./.test(id) ? id : null
  } catch {
    return null
  }
}

function idsOf(media: LocalMedia): string[] {
  switch (media.kind) {
    case 'transcript':
      return [media.transcriptId]
    case 'staging':
      return [media.stagingId]
    case 'recording':
      return [media.sessionId]
    case 'screenshot':
      return [media.screenshotId]
    case 'staging-shot':
      return [media.stagingId, media.shotId]
  }
}
