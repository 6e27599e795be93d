import { mkdirSync } from 'node:fs'
import { stat, statfs } from 'node:fs/promises'
import { getOwnFolder } from '@main/files/own-folders'
import { OWNER_ONLY_FOLDER } from '@main/files/whole-file'

const GIB = 1024 ** 3

/** Where recordings are written. A failed check never warns. */
export async function getDiskSpace(): Promise<{ freeBytes: number; freeGB: number; low: boolean }> {
  try {
    const folder = getOwnFolder('recordings')
    mkdirSync(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
    const { bavail, bsize } = await statfs(folder)
    const freeBytes = bavail * bsize
    return { freeBytes, freeGB: Math.round((10 * freeBytes) / GIB) / 10, low: freeBytes < 2 * GIB }
  } catch {
    return { freeBytes: -1, freeGB: -1, low: false }
  }
}

/** Whether these files fit there once more, as one. True where that cannot be read. */
export async function hasRoomFor(...paths: string[]): Promise<boolean> {
  const [{ freeBytes }, ...files] = await Promise.all([getDiskSpace(), ...paths.map((path) => stat(path))])
  return freeBytes < 0 || freeBytes > files.reduce((sum, { size }) => sum + size, 0)
}
