import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'

const key = () => namespacedCacheKey('quorvel', 'chosen-languages')

/** The spoken languages that the user has chosen for a recording. No engine has taken those wrongly. */
export function readChosenLanguages(): string[] {
  const stored = localStore.readJson(key())
  return Array.isArray(stored) ? stored.map(String) : []
}

export function rememberChosenLanguage(language: string): void {
  localStore.writeJson(key(), [...new Set([...readChosenLanguages(), language])])
}
