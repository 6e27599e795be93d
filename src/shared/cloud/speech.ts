/** The codes of the refusals by a service that cannot transcribe. Their sentences say what to install. */
export const NO_SPEECH_RECOGNIZER = 'NO_SPEECH_RECOGNIZER'
export const LANGUAGE_NOT_RECOGNIZED = 'LANGUAGE_NOT_RECOGNIZED'
