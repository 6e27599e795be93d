export { type ErrorContext, friendlyErrorKey } from './classify'
export { buildApiError, friendlyErrorMessage, isSentence, QuorvelApiError } from './friendly'
export { captureFriendlyErrorEvent, logFriendlyError } from './log'
