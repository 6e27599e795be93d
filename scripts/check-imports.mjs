/** Checks every import against `areas.mjs`. With `--write` it rewrites the ones that are only spelt the wrong way. */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { LAYERS } from './areas.mjs'
import { findFileViolation, findPackageViolation, locate, preferredSpecifier } from './import-rules.mjs'
import { projectDir } from './project.mjs'

const IMPORT = /(?<=\b(?:from |import |import\()')[^'\n]+(?=')/g
const ENDINGS = ['', '.ts', '.tsx', '/index.ts', '/index.tsx']

const shouldWrite = process.argv.includes('--write')
const files = new Set(
  LAYERS.flatMap(({ root }) =>
    readdirSync(join(projectDir, root), { recursive: true, encoding: 'utf8' })
      .map((file) => `${root}/${file.replaceAll('\\', '/')}`)
      .filter((file) => /\.\w+$/.test(file)),
  ),
)

const problems = [...files].filter((file) => /\.tsx?$/.test(file)).flatMap(checkFile)
if (!shouldWrite) for (const problem of problems) console.error(problem)
if (!shouldWrite && problems.length > 0) process.exitCode = 1

/** @param {string} file */
function checkFile(file) {
  const found = locate(file)?.rank === -1 ? [`${file}: belongs to no area. Add its folder to scripts/areas.mjs.`] : []
  const source = readFileSync(join(projectDir, file), 'utf8')
  const rewritten = source.replace(IMPORT, (specifier, offset) => {
    const { violation, preferred } = judge(file, specifier)
    const misspelling = preferred !== specifier && !shouldWrite && `Write '${preferred}'; npm run format does it.`
    const problem = violation ?? misspelling
    if (problem) found.push(`${file}:${source.slice(0, offset).split('\n').length}: '${specifier}': ${problem}`)
    return preferred
  })
  if (shouldWrite && rewritten !== source) writeFileSync(join(projectDir, file), rewritten)
  return found
}

/**
 * @param {string} file
 * @param {string} specifier
 */
function judge(file, specifier) {
  const [path = '', query] = specifier.split('?')
  const layer = LAYERS.find(({ alias }) => path.startsWith(`${alias}/`))
  if (!layer && !path.startsWith('.')) return { violation: findPackageViolation(file, path), preferred: specifier }

  const modulePath = layer ? layer.root + path.slice(layer.alias.length) : posix.join(posix.dirname(file), path)
  const target = ENDINGS.map((ending) => modulePath + ending).find((candidate) => files.has(candidate))
  // A file that does not exist is the compiler's to report.
  if (!target) return { violation: null, preferred: specifier }
  const preferred = preferredSpecifier(file, target, modulePath) + (query ? `?${query}` : '')
  return { violation: findFileViolation(file, target), preferred }
}
