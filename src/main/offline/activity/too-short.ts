import { readFile } from 'node:fs/promises'
import { isRecord, parseJson } from '@shared/json'
import { stagingTooShortToSummarize } from '@shared/recordings/too-short'

/** A file that cannot be read is not too short, so that a read error never costs a recording its summary. */
export async function stagingFileTooShort(path: string): Promise<boolean> {
  const staging = parseJson(await readFile(path, 'utf8').catch(() => null))
  return isRecord(staging) && stagingTooShortToSummarize(staging)
}
