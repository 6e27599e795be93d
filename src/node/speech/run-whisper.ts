import { dirname, win32 } from 'node:path'
import { runProgram } from '@node/processes/run'

const WINDOWS_PATH = /^[a-z]:\\/i

/** `runProgram` for whisper.cpp's programs. */
export const runWhisper: typeof runProgram = (program, args, options) => {
  if (process.platform !== 'win32') return runProgram(program, args, options)
  const { ways, folders } = fromFolderOf(program, args)
  const env = { ...(options.env ?? process.env), ...folders }
  return runProgram(program, ways, { ...options, env, cwd: dirname(program) })
}

/**
 * On Windows these programs read their arguments in the system's character set, and crash at a path with any other letter,
 * be it in the person's own name. The way from the program to our files has only names of ours. On another drive the way
 * begins at the folder that a variable such as `=D:` names, which Windows reads for `D:small.bin`.
 */
export function fromFolderOf(program: string, args: string[]) {
  const ownDrive = driveOf(program)
  const folders: Record<string, string> = { [ownDrive]: win32.dirname(program) }
  const ways = args.map((arg) => {
    if (!WINDOWS_PATH.test(arg)) return arg
    const drive = driveOf(arg)
    folders[drive] ??= win32.dirname(arg)
    return (drive === ownDrive ? '' : drive) + win32.relative(folders[drive], arg)
  })
  return { ways, folders: Object.fromEntries(Object.entries(folders).map(([drive, folder]) => [`=${drive}`, folder])) }
}

const driveOf = (path: string) => path.slice(0, 2).toUpperCase()
