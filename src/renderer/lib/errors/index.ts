export { isDiskFull } from './classify'
export {
  buildApiError,
  explainError,
  explainKnownError,
  explainOrQuote,
  friendlyErrorMessage,
  QuorvelApiError,
} from './friendly'
export { captureFriendlyErrorEvent, logFriendlyError } from './log'
export { inOwnLanguage, sentenceIn } from './sentences'
