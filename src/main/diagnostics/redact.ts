const HIDDEN = '[redacted]'

/** No pattern may scan far from every character of a line: a flood of long lines would then stall the process. */
const SECRETS: [pattern: RegExp, replacement: string][] = [
  [/\bBearer\s+\S+/gi, `Bearer ${HIDDEN}`],
  [/\beyJ[\w.-]{8,}/g, HIDDEN],
  [/((?:token|password|secret|api[_-]?key)\\?["']?\s{0,3}[=:]\s{0,3}\\?["']?)[^\s&"'\\,}]+/gi, `$1${HIDDEN}`],
  // Signed addresses name their parameters in many ways, so no query or fragment of an address is kept.
  [/\b((?:https?|wss?|quorvel):\/\/[^\s?#]{1,500}[?#])(?!\/)[^\s"')]+/gi, `$1${HIDDEN}`],
  [/(?<![\p{L}\d._%+-])[\p{L}\d._%+-]+@[\p{L}\d.-]{1,255}\.\p{L}{2,}/gu, HIDDEN],
]

/** Takes tokens, passwords, signed addresses and e-mail addresses out of a line. */
export function redactSecrets(line: string): string {
  return SECRETS.reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), line)
}
