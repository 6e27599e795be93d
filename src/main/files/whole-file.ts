/** Files that must survive a crash: written beside the target, flushed, then renamed over it. */
import { randomBytes } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import { open, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { renameSyncWithRetry, renameWithRetry } from '@node/rename-with-retry'

export const OWNER_ONLY_FILE = 0o600
export const OWNER_ONLY_FOLDER = 0o700

interface WholeFileOptions {
  mode?: number
}

/** The old file stays whole until the new one is. Name the `draft` where one that a crash left must be found again. */
export async function writeWholeFile(
  path: string,
  content: string | Uint8Array | AsyncIterable<Uint8Array>,
  { mode, draft = draftPathBeside(path) }: WholeFileOptions & { draft?: string } = {},
): Promise<void> {
  try {
    await writeFile(draft, content, { flag: 'wx', flush: true, mode })
    await renameWithRetry(draft, path)
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {})
    throw error
  }
}

/** For a file that another program wrote. */
export async function flushFile(path: string): Promise<void> {
  const file = await open(path, 'r+')
  await file.sync().finally(() => file.close())
}

/** For small files whose writes must land in the order they were asked for. */
export function writeWholeFileSync(path: string, content: string | Uint8Array, { mode }: WholeFileOptions = {}): void {
  const draft = draftPathBeside(path)
  // Made outside the `try`: where no draft can be made, the clean-up would fail too and hide the reason.
  writeFileSync(draft, '', { flag: 'wx', mode })
  try {
    writeFileSync(draft, content, { flush: true })
    renameSyncWithRetry(draft, path)
  } catch (error) {
    rmSync(draft, { force: true })
    throw error
  }
}

/** Not made from the target's name, which may already be as long as a name can be. */
function draftPathBeside(path: string): string {
  return join(dirname(path), `.quorvel-${randomBytes(6).toString('hex')}.tmp`)
}
