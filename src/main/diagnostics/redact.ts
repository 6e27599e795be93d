const HIDDEN = '[redacted]'

/** Every quantifier before a required character is bounded, so that no line takes long. */
const SECRETS: [pattern: RegExp, replacement: string][] = [
  [/\bBearer\s+\S+/gi, `Bearer ${HIDDEN}`],
  [/\beyJ[\w.-]{8,}/g, HIDDEN],
  [/((?:token|password|secret|api[_-]?key)\\?["']?\s{0,3}[=:]\s{0,3}\\?["']?)[^\s&"'\\,}]+/gi, `$1${HIDDEN}`],
  // Signed addresses name their parameters in many ways, so no query or fragment of an address is kept.
  [/\b((?:https?|wss?|quorvel):\/\/[^\s?#]{1,500}[?#])(?!\/)[^\s"')]+/gi, `$1${HIDDEN}`],
  [/[\p{L}\d._%+-]{1,64}@[\p{L}\d.-]{1,255}\.\p{L}{2,}/gu, HIDDEN],
]

/** Takes tokens, passwords, signed addresses and e-mail addresses out of a line. */
export function redactSecrets(line: string): string {
  return SECRETS.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), line)
}
