export { type ErrorContext, friendlyErrorKey } from './classify'
export { buildApiError, explainError, friendlyErrorMessage, isSentence, QuorvelApiError } from './friendly'
export { captureFriendlyErrorEvent, logFriendlyError } from './log'
