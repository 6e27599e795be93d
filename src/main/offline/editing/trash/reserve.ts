/**
 * A full disk takes no change of the database either, so nobody could make room by moving recordings to the Trash. The
 * first such change then gets the room of this file. To delete for good needs none: that begins with the files.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, rmSync } from 'node:fs'
import { statfs, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { OWNER_ONLY_FILE } from '@main/files/whole-file'
import { getUserDataDir } from '@main/shell'
import { isDiskFull } from '@shared/errors'

const MB = 1024 * 1024
const RESERVE_BYTES = MB
/** On a disk that is nearly full, recordings need the room more. */
const LEAST_FREE_BYTES = 200 * MB

const reservePath = () => join(getUserDataDir(), 'room-for-deleting')

export async function keepReserve(): Promise<void> {
  const { bavail, bsize } = await statfs(getUserDataDir())
  if (existsSync(reservePath()) || bavail * bsize < LEAST_FREE_BYTES) return
  // Some file systems store a file of zeros in no room at all.
  await writeFile(reservePath(), randomBytes(RESERVE_BYTES), { mode: OWNER_ONLY_FILE })
}

export function withReserve<Result>(change: () => Result): Result {
  try {
    return change()
  } catch (error) {
    if (!isDiskFull(error) || !existsSync(reservePath())) throw error
    rmSync(reservePath())
    return change()
  }
}
