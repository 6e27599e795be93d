export { type ErrorContext, friendlyErrorKey } from './classify'
export { buildApiError, friendlyErrorMessage, QuorvelApiError } from './friendly'
export { captureFriendlyErrorEvent, logFriendlyError } from './log'
