/**
 * Loaded into the test runner: a journey opens the files that the application names, and under Wine those names are
 * Windows'. It also looks for the application's children, which Linux does not know.
 */
import childProcess from 'node:child_process'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const { readdirSync, readFileSync } = fs

/**
 * @param {unknown} value
 * @returns {unknown}
 */
const translate = (value) => {
  if (Array.isArray(value)) return value.map(translate)
  return typeof value === 'string' && /^Z:[\\/]/.test(value) ? value.slice(2).replaceAll('\\', '/') : value
}

/** @param {string} path */
function readOrEmpty(path) {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}

/** @param {string} pid */
const homeOf = (pid) => readOrEmpty(`/proc/${pid}/environ`).match(/(?:^|\0)HOME=([^\0]+)/)?.[1]

/**
 * What the kernel says of a process, as it would on Linux. Wine's processes are nobody's children, but each has the home
 * folder of its application. Null for any other file.
 * @param {unknown} path
 */
function describeProcess(path) {
  const [, pid = '', fact] = /^\/proc\/(\d+)\/(cmdline|task\/\1\/children)$/.exec(String(path)) ?? []
  if (!fact) return null
  const text = readOrEmpty(`/proc/${pid}/${fact}`)
  if (fact === 'cmdline') return text.replaceAll('\\', '/')
  if (!readOrEmpty(`/proc/${pid}/cmdline`).includes('/test/wine/node.mjs')) return text
  const home = homeOf(pid)
  const isOurs = (/** @type {string} */ other) =>
    /^\d+$/.test(other) && /^[^\0]+\.exe\0/.test(readOrEmpty(`/proc/${other}/cmdline`)) && homeOf(other) === home
  return readdirSync('/proc').filter(isOurs).join(' ')
}

for (const module of /** @type {Record<string, unknown>[]} */ ([fs, fs.promises, childProcess])) {
  for (const [name, value] of Object.entries(module)) {
    if (typeof value !== 'function' || !/^[a-z]/.test(name)) continue
    module[name] = new Proxy(value, {
      apply: (target, self, args) =>
        (target === readFileSync && describeProcess(args[0])) || Reflect.apply(target, self, args.map(translate)),
    })
  }
}
syncBuiltinESMExports()
