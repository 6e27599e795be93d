/** The packages that the bundles load at run time, with all that these need. */
import { cpSync, existsSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { EXTERNAL_PACKAGES } from '../bundles.mjs'
import { projectDir } from '../project.mjs'

/** They only fetch or pick a native build while a package is installed. */
const INSTALLERS = ['prebuild-install']
/** Sources and papers: most of a package's size, and never loaded. */
const NOT_LOADED = /^(node_modules|deps|docs|test|examples|llama\/gitRelease\.bundle)$|\.(map|d\.[cm]?ts)$/
/** Only in a package with native code; others keep their JavaScript in `build`. */
const COMPILER_LEFTOVERS = /^build\/(?!Release$|Release\/[^/]+\.node$)/
/** npm installs the ARM build on x64 too. */
const FOR_ANOTHER_PROCESSOR = new RegExp(`^@node-llama-cpp/\\w+-(?!${process.arch})`)

/** @param {string} applicationDir */
export function copyRuntimePackages(applicationDir) {
  /** @type {Set<string>} */
  const folders = new Set()
  for (const name of EXTERNAL_PACKAGES) collect(name, projectDir, folders)
  for (const folder of folders) {
    const leftOut = existsSync(join(folder, 'binding.gyp')) ? [NOT_LOADED, COMPILER_LEFTOVERS] : [NOT_LOADED]
    cpSync(folder, join(applicationDir, relative(projectDir, folder)), {
      recursive: true,
      dereference: true,
      filter: (path) => !leftOut.some((pattern) => pattern.test(relative(folder, path).replaceAll('\\', '/'))),
    })
  }
}

/**
 * Looks a package up as Node.js does. One that is missing was optional, and is for another system.
 * @param {string} name
 * @param {string} from
 * @param {Set<string>} folders
 */
function collect(name, from, folders) {
  const folder = join(from, 'node_modules', name)
  if (INSTALLERS.includes(name) || FOR_ANOTHER_PROCESSOR.test(name) || folders.has(folder)) return
  if (!existsSync(folder)) {
    if (relative(projectDir, from) !== '') collect(name, dirname(from), folders)
    return
  }
  folders.add(folder)
  const { dependencies, optionalDependencies } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  for (const dependency of Object.keys({ ...dependencies, ...optionalDependencies }))
    collect(dependency, folder, folders)
}
