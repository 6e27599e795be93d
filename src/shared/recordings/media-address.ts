/** The addresses under which pages show and play what is kept on this computer. No page writes one by hand. */

export const MEDIA_ROOT = '/media/'

/** Things are named by their ids, never by a path: the main process looks the file up for the signed-in user. */
export type LocalMedia =
  | { kind: 'transcript'; transcriptId: string }
  | { kind: 'staging'; stagingId: string }
  | { kind: 'recording'; sessionId: string }
  | { kind: 'screenshot'; screenshotId: string }
  | { kind: 'staging-shot'; stagingId: string; shotId: string }

/** In the order in which they stand in an address. */
const ID_NAMES = {
  transcript: ['transcriptId'],
  staging: ['stagingId'],
  recording: ['sessionId'],
  screenshot: ['screenshotId'],
  'staging-shot': ['stagingId', 'shotId'],
} as const

/** `version` is anything that changes with the file, after a trim for example, so that a player loads it again. */
export function mediaAddress(media: LocalMedia, version?: string | number): string {
  const path = MEDIA_ROOT + [media.kind, ...idsOf(media)].map(encodeURIComponent).join('/')
  return version === undefined ? path : `${path}?v=${encodeURIComponent(version)}`
}

/** Null for an address of another kind, and when an id is missing or could lead somewhere else. */
export function parseMediaAddress<Kind extends LocalMedia['kind']>(
  path: string,
  kind: Kind,
): Extract<LocalMedia, { kind: Kind }> | null {
  const prefix = `${MEDIA_ROOT}${kind}/`
  const names: readonly string[] = ID_NAMES[kind]
  try {
    const ids = path.startsWith(prefix) ? path.slice(prefix.length).split('/').map(decodeURIComponent) : []
    const isWhole = ids.length === names.length && ids.every((id) => id && !/[/\\]|\.\./.test(id))
    const media = { kind, ...Object.fromEntries(names.map((name, index) => [name, ids[index]])) }
    return isWhole ? (media as Extract<LocalMedia, { kind: Kind }>) : null
  } catch {
    return null
  }
}

function idsOf(media: LocalMedia): string[] {
  const names: readonly string[] = ID_NAMES[media.kind]
  return names.map((name) => (media as unknown as Record<string, string>)[name] ?? '')
}
