/**
 * A stored failure, and one that a page is told as an event, is only a text. These are the parts by which such texts are
 * told apart, so each stands only here. An error that is thrown has a code.
 */

/** Of any job on this computer. */
export const CANCELLED = 'cancelled'
/** The end of the last run cut it short. */
export const CUT_SHORT = 'app restarted during processing'
export const NEVER_STARTED = 'app restarted before it started'

/** How a transcription's failure begins whose file is gone. */
export const FILE_NOT_FOUND = 'Audio file not found'

/** Of a summary on this computer. Numbers and reasons follow the unfinished ones. */
export const MODEL_NOT_READY = 'model_not_ready'
export const NO_MODEL_READY = 'no_local_model_ready'
export const NO_MODEL_AT_ALL = 'no_local_model_ready_install_one'
export const EMPTY_OUTPUT = 'empty_output'
export const UNUSABLE_ANSWER = 'local summary not usable'
export const NO_ANSWER = 'the model returned nothing'
export const TOO_LITTLE_CONTEXT = 'local AI had only'
export const PAST_TIME_LIMIT = 'local LLM ran past its'

/** Of a recording's sync. These stand before the message. */
export const NETWORK_UNREACHABLE = 'NETWORK_UNREACHABLE'
export const STAGING_READ_FAILED = 'STAGING_READ_FAILED'
export const MEDIA_NOT_SENT = 'media upload failed (transcript will still sync): '

/** Of a link. */
export const INTO_LOCAL_NETWORK = 'This link leads into the local network'
export const LIVE_NOT_ENDED = 'This link is a live stream that has not ended'
