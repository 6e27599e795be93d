/** Judges one import by the table in `areas.mjs`. Paths are resolved, and relative to the project. */
import { posix } from 'node:path'
import { KIT, LAYERS } from './areas.mjs'

/**
 * The layer and area of a file. `rank` is -1 when the table has no area for it.
 * @param {string} file
 */
export function locate(file) {
  const layer = LAYERS.find(({ root }) => file.startsWith(`${root}/`))
  if (!layer) return null
  if (!layer.areas) return { layer, area: layer.root, rank: 0 }

  const inner = file.slice(layer.root.length + 1)
  const matches = layer.areas.flatMap((entry, rank) => {
    const name = matchArea(entry, inner)
    return name === null ? [] : [{ layer, area: `${layer.root}/${name}`, rank }]
  })
  return matches.sort((a, b) => b.area.length - a.area.length)[0] ?? { layer, area: file, rank: -1 }
}

/**
 * @param {string} entry
 * @param {string} file
 */
function matchArea(entry, file) {
  if (entry.endsWith('/')) return file.match(`^${entry.replace('*', '[^/]+')}`)?.[0] ?? null
  if (entry.endsWith('*')) return posix.dirname(file) === posix.dirname(entry) ? entry : null
  return file.startsWith(`${entry}.`) && !file.slice(entry.length).includes('/') ? entry : null
}

/**
 * Why `file` may not import `target`, and what to do instead; null when it may. Tests may import anything.
 * @param {string} file
 * @param {string} target
 */
export function findFileViolation(file, target) {
  const from = locate(file)
  const to = locate(target)
  if (!from || !to || isTest(file)) return null
  if (file.startsWith(KIT.root) && !KIT.mayImport.test(target)) return KIT_RULE
  if (from.layer !== to.layer) return from.layer.uses.includes(to.layer.alias) ? null : from.layer.rule
  if (from.area === to.area || to.rank < from.rank || from.rank === -1) return null
  if (to.rank === from.rank)
    return `${from.area} and ${to.area} are independent: move what both need to an earlier area.`
  return (
    `${to.area} comes after ${from.area} in scripts/areas.mjs. Move what is needed to an earlier area, ` +
    'or have it passed in as an argument or event.'
  )
}

/**
 * The same for a package or a module of Node.js.
 * @param {string} file
 * @param {string} name
 */
export function findPackageViolation(file, name) {
  if (isTest(file)) return null
  if (file.startsWith(KIT.root) && KIT.forbiddenPackages.includes(name)) return KIT_RULE
  if (name.startsWith('node:') && locate(file)?.layer.runsInPages) {
    return 'This code runs in pages, which have no Node.js: ask the main process through the bridge.'
  }
  return null
}

/**
 * How the import is written: a relative path inside an area, the alias between areas.
 * @param {string} file
 * @param {string} target
 * @param {string} modulePath The target as an import names it: without extension or `/index`.
 */
export function preferredSpecifier(file, target, modulePath) {
  const to = locate(target)
  if (to && to.area !== locate(file)?.area) return to.layer.alias + modulePath.slice(to.layer.root.length)
  const path = posix.relative(posix.dirname(file), modulePath) || '.'
  return path.startsWith('.') ? path : `./${path}`
}

const KIT_RULE = 'The UI kit knows no store, query or bridge: pass what it needs as properties.'

/** @param {string} file */
function isTest(file) {
  return file.startsWith('test/') || /\.test\.tsx?$/.test(file)
}
