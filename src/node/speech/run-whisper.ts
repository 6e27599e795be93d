import { dirname, win32 } from 'node:path'
import { runProgram } from '@node/processes/run'

const WINDOWS_PATH = /^[a-z]:\\/i

/** `runProgram` for whisper.cpp's programs. */
export const runWhisper: typeof runProgram = (program, args, options) => {
  if (process.platform !== 'win32') return runProgram(program, args, options)
  return runProgram(program, fromFolderOf(program, args), { ...options, cwd: dirname(program) })
}

/**
 * On Windows these programs read their arguments in the system's character set, and crash at a path with any other letter,
 * be it in the person's own name. The way from the program to our files has only names of ours.
 */
export function fromFolderOf(program: string, args: string[]): string[] {
  return args.map((arg) => (WINDOWS_PATH.test(arg) ? win32.relative(win32.dirname(program), arg) : arg))
}
