import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

/** A bundled copy of this file, as in a bench, can't tell it by its own place. */
export const projectDir = process.env.QUORVEL_PROJECT_DIR ?? fileURLToPath(new URL('..', import.meta.url))

/** `QUORVEL_BUILD_DIR` lets several builds stand side by side. An empty one would be the project itself, which a build clears. */
export const buildDir = resolve(projectDir, process.env.QUORVEL_BUILD_DIR || 'dist')

/** A change in one of these calls for a new build. */
export const SOURCE_FOLDERS = ['src', 'cloud', 'resources', 'scripts']

/** @type {string} */
export const version = JSON.parse(readFileSync(join(projectDir, 'package.json'), 'utf8')).version

/** What every bundle and every test shares. */
export const commonViteOptions = {
  define: { __APP_VERSION__: JSON.stringify(version) },
  resolve: {
    alias: {
      '@shared': join(projectDir, 'src/shared'),
      '@bridge': join(projectDir, 'src/bridge'),
      '@node': join(projectDir, 'src/node'),
      '@shell': join(projectDir, 'src/shell'),
      '@main': join(projectDir, 'src/main'),
      '@renderer': join(projectDir, 'src/renderer'),
      '@cloud': join(projectDir, 'cloud'),
      '@test': join(projectDir, 'test'),
    },
  },
}
