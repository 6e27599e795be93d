import { stat } from 'node:fs/promises'

/** A text that changes whenever the file does. Null for a file that is missing. */
export async function readFileVersion(path: string): Promise<string | null> {
  const stats = await stat(path).catch(() => null)
  // The time alone would miss a second write within one tick of the file system's clock.
  return stats && `${stats.ino}-${stats.size}-${stats.mtimeMs}`
}
