/*
 * Works out the person's folders from the environment it is given, with fixed places below the
 * home folder to fall back on.
 */
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Platform } from '@shared/launch-values'

export function appDataFolder(platform: Platform, environment: NodeJS.ProcessEnv): string {
  const home = homeFolder(environment)
  // `||` makes a variable that is set but empty count as missing.
  if (platform === 'win32') return environment.APPDATA || join(home, 'AppData', 'Roaming')
  if (platform === 'darwin') return join(home, 'Library', 'Application Support')
  return environment.XDG_CONFIG_HOME || join(home, '.config')
}

/** A Linux desktop names this folder in the person's language. */
export function downloadsFolder(platform: Platform, environment: NodeJS.ProcessEnv): string {
  const home = homeFolder(environment)
  const named = platform === 'linux' && readUserFolders(environment).match(/^XDG_DOWNLOAD_DIR="(.+)"$/m)?.[1]
  // With HOME `/home/a`, the entry `$HOME/Descargas` becomes `/home/a/Descargas`.
  return named ? named.replace('$HOME', home) : join(home, 'Downloads')
}

function homeFolder(environment: NodeJS.ProcessEnv): string {
  return environment.HOME || homedir()
}

function readUserFolders(environment: NodeJS.ProcessEnv): string {
  try {
    return readFileSync(join(appDataFolder('linux', environment), 'user-dirs.dirs'), 'utf8')
  } catch {
    // Without the file nothing matches, and `downloadsFolder` settles for `Downloads`.
    return ''
  }
}
