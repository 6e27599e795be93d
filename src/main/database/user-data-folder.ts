/** What can be found out when the user-data folder cannot be created. */
import { accessSync, constants, lstatSync, readlinkSync, statSync } from 'node:fs'
import { dirname, posix, win32 } from 'node:path'
import { errorCode } from '@shared/errors'
import { isRecord } from '@shared/json'

const FAILED_CREATION_CODES = ['EACCES', 'EEXIST', 'ELOOP', 'ENOENT', 'ENOSPC', 'ENOTDIR', 'EPERM', 'EROFS']

/**
 * True only when the system call, the error code and the path all fit: a mkdir of another folder,
 * or a failed write inside this one, gives false.
 */
export function isUserDataDirCreateError(error: unknown, userDataDir: string, platform = process.platform): boolean {
  if (!isRecord(error) || error.syscall !== 'mkdir' || typeof error.path !== 'string') return false
  return FAILED_CREATION_CODES.includes(errorCode(error) ?? '') && isSamePath(error.path, userDataDir, platform)
}

/** For the log. A probe that fails gives its error's code in place of its value. */
export function describeUserDataParent(userDataDir: string, env = process.env, platform = process.platform) {
  const parent = dirname(userDataDir)
  // lstat looks at the link itself, while the stat below follows it. A link to a folder that is
  // gone therefore shows 'ok' here and ENOENT there. A string can only be an error code, since
  // success gives an object.
  const link = probe(() => lstatSync(parent))
  return {
    ...(typeof link === 'string'
      ? { parentLstat: link }
      : {
          parentLstat: 'ok',
          parentIsLink: link.isSymbolicLink(),
          parentIsDir: link.isDirectory(),
          ...(link.isSymbolicLink() && { parentLinkTarget: probe(() => readlinkSync(parent)) }),
        }),
    parentStat: probe(() => (statSync(parent).isDirectory() ? 'dir' : 'not-dir')),
    parentWritable: probe(() => accessSync(parent, constants.W_OK)) ?? true,
    appDataEnvMatches: env.APPDATA ? isSamePath(env.APPDATA, parent, platform) : 'unset',
    userDataExistsNow: probe(() => statSync(userDataDir, { throwIfNoEntry: false }) !== undefined),
  }
}

/**
 * A look that returns nothing gives undefined, which is how a passed access check becomes true
 * above.
 */
function probe<Value>(look: () => Value): Value | string {
  try {
    return look()
  } catch (error) {
    return errorCode(error) ?? 'UNKNOWN'
  }
}

/**
 * The rules follow the given platform, not the running one. Except on Linux, case is ignored: on
 * win32 'C:\Data' and 'c:\data\' are the same folder.
 */
function isSamePath(a: string, b: string, platform: NodeJS.Platform): boolean {
  const { resolve } = platform === 'win32' ? win32 : posix
  return platform === 'linux' ? resolve(a) === resolve(b) : resolve(a).toLowerCase() === resolve(b).toLowerCase()
}
