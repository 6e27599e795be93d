export const FLOATING_RECORDER_HASH = '#/floating-recorder'
export const LIVE_CAPTIONS_HASH = '#/live-captions'

export type WindowKind = 'floating-recorder' | 'live-captions' | 'main'

/** Every window loads the same document; the address it was opened on says what it is. */
export function windowKindOf(hash: string): WindowKind {
  if (hash.startsWith(FLOATING_RECORDER_HASH)) return 'floating-recorder'
  if (hash.startsWith(LIVE_CAPTIONS_HASH)) return 'live-captions'
  return 'main'
}
