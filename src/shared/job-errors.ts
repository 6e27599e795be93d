/** What the row of a job on this computer keeps about its end. Pages tell these texts apart, so each stands only here. */
export const CANCELLED = 'cancelled'

/** The end of the last run cut it short. */
export const CUT_SHORT = 'app restarted during processing'
export const NEVER_STARTED = 'app restarted before it started'

/** How a failure begins whose file is gone. */
export const FILE_NOT_FOUND = 'Audio file not found'
