/** Loaded into the test runner: a journey opens the files that the application names, and under Wine those names are Windows'. */
import childProcess from 'node:child_process'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

/**
 * @param {unknown} value
 * @returns {unknown}
 */
const translate = (value) => {
  if (Array.isArray(value)) return value.map(translate)
  return typeof value === 'string' && /^Z:[\\/]/.test(value) ? value.slice(2).replaceAll('\\', '/') : value
}

for (const module of /** @type {Record<string, unknown>[]} */ ([fs, fs.promises, childProcess])) {
  for (const [name, value] of Object.entries(module)) {
    if (typeof value !== 'function' || !/^[a-z]/.test(name)) continue
    module[name] = new Proxy(value, { apply: (target, self, args) => Reflect.apply(target, self, args.map(translate)) })
  }
}
syncBuiltinESMExports()
