/** Every window loads the same document; the address it was opened on says what it is. */
const FLOATING_RECORDER_HASH = '#/floating-recorder'
const LIVE_CAPTIONS_HASH = '#/live-captions'

export const IS_FLOATING_RECORDER_WINDOW = location.hash.startsWith(FLOATING_RECORDER_HASH)
export const IS_LIVE_CAPTIONS_WINDOW = location.hash.startsWith(LIVE_CAPTIONS_HASH)
