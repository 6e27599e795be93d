/*
 * Browses folders in a dialog window as a loop of question and answer. Each round reads the
 * current folder, hands its entries and the last problem to the page, and waits for one act. That
 * act moves to another folder, ends the dialog with a path or null, or leaves a problem for the
 * next round to show.
 */
import { constants } from 'node:fs'
import { access, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import type { BrowserSupervisor } from '../../browser-supervisor'
import { runDialog } from '../dialog-window'
import type { SaveRequest } from './request'

const SIZE = { width: 560, height: 520 }

/** What the person did in the page. A name may be a whole path. */
type Act = { kind: 'open' | 'save'; name: string } | { kind: 'cancel' }

type Problem = 'unreadable' | 'unwritable' | null

/** For a desktop that has no save dialog to offer. The page only draws; the folders are read here. */
export function askInOwnWindow(supervisor: BrowserSupervisor, request: SaveRequest): Promise<string | null> {
  return runDialog(supervisor, { name: 'save', size: SIZE, parent: request.parent }, async (page) => {
    let { folder } = request
    let problem: Problem = null
    await page.call('draw', { title: request.title, name: request.name })
    page.show()
    for (;;) {
      const entries = await listFolder(folder)
      // The parent of a root is the root itself, which is how the top is recognised.
      const act: Act = await page.call('browse', { folder, isTop: dirname(folder) === folder, entries, problem })
      if (act.kind === 'cancel') return null
      // A lone "~" or a leading "~/" means the home folder, while "~draft" is an ordinary name. An
      // absolute name replaces the current folder altogether.
      const path = resolve(folder, act.name.replace(/^~(?=[/\\]|$)/, homedir()))
      // A folder is entered even when the act was to save, so a path typed as the name also
      // navigates. Anything else can be saved only if its parent exists and can be written to.
      if (await isFolder(path)) {
        problem = (await isAllowed(path, constants.R_OK)) ? null : 'unreadable'
        // Moves only after the check, so a folder that cannot be read leaves the person where they
        // were.
        if (!problem) folder = path
      } else if (act.kind === 'open') problem = 'unreadable'
      else if ((await isFolder(dirname(path))) && (await isAllowed(dirname(path), constants.W_OK))) return path
      else problem = 'unwritable'
    }
  })
}

async function listFolder(folder: string): Promise<{ name: string; isFolder: boolean }[]> {
  const found = await readdir(folder, { withFileTypes: true }).catch(() => [])
  // An entry that is a link does not tell what it points to, so links take one more look at the
  // disk.
  const entries = await Promise.all(
    found
      .filter(({ name }) => !name.startsWith('.'))
      .map(async (entry) => ({
        name: entry.name,
        isFolder: entry.isSymbolicLink() ? await isFolder(join(folder, entry.name)) : entry.isDirectory(),
      })),
  )
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  // Folders first, then by name with numbers by value: "part 2" before "part 10".
  return entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name))
}

async function isFolder(path: string): Promise<boolean> {
  // Follows links, and a path that is missing or cannot be examined counts as no folder.
  return (await stat(path).catch(() => null))?.isDirectory() ?? false
}

function isAllowed(path: string, mode: number): Promise<boolean> {
  return access(path, mode).then(
    () => true,
    () => false,
  )
}
