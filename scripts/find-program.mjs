import { existsSync } from 'node:fs'
import { delimiter, resolve } from 'node:path'

/**
 * The path of the first of these programs that is on the search path.
 * @param {string[]} programs
 */
export function findProgram(programs) {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const ending = process.platform === 'win32' ? '.exe' : ''
  return programs.flatMap((program) => folders.map((folder) => resolve(folder, program + ending))).find(existsSync)
}
