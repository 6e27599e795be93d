import { constants } from 'node:fs'
import { access, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import type { DialogHost } from '..'
import { runDialog } from '../dialog-window'
import type { PickerRequest } from './request'

const SIZE = { width: 560, height: 520 }

/** What the person did in the page. A name may be a whole path. */
type Act = { kind: 'open' | 'choose'; name: string } | { kind: 'cancel' }

type Problem = 'pickerUnreadable' | 'pickerUnwritable' | 'pickerMissing' | null

const CHOOSE = { save: 'pickerSave', file: 'pickerOpen', folder: 'pickerChooseFolder' } as const

/** For a desktop that has no file dialog to offer. The page only draws; the folders are read here. */
export function askInOwnWindow(
  { supervisor, text }: Pick<DialogHost, 'supervisor' | 'text'>,
  request: PickerRequest,
): Promise<string | null> {
  return runDialog(supervisor, { name: 'picker', size: SIZE, parent: request.parent }, async (page) => {
    let { folder } = request
    let problem: Problem = null
    const words = {
      choose: request.button ?? text(CHOOSE[request.kind]),
      cancel: text('dialogCancel'),
      fileName: text('pickerFileName'),
      goUp: text('pickerGoUp'),
    }
    await page.call('draw', { kind: request.kind, title: request.title, name: request.name, words })
    page.show()
    for (;;) {
      const entries = (await listFolder(folder)).filter((entry) => entry.isFolder || request.kind !== 'folder')
      const act: Act = await page.call('browse', {
        folder,
        isTop: dirname(folder) === folder,
        entries,
        problem: problem && text(problem),
      })
      if (act.kind === 'cancel') return null
      const path = resolve(folder, act.name.replace(/^~(?=[/\\]|$)/, homedir()))
      const entersFolder = act.kind === 'open' || (request.kind !== 'folder' && (await isFolder(path)))
      if (entersFolder) {
        problem = (await isFolder(path)) && (await isAllowed(path, constants.R_OK)) ? null : 'pickerUnreadable'
        if (!problem) folder = path
      } else {
        problem = await findProblem(request.kind, path)
        if (!problem) return path
      }
    }
  })
}

async function findProblem(kind: PickerRequest['kind'], path: string): Promise<Problem> {
  if (kind === 'file') return (await isAllowed(path, constants.R_OK)) ? null : 'pickerMissing'
  if (kind === 'folder' && (await isFolder(path))) return null
  return (await isFolder(dirname(path))) && (await isAllowed(dirname(path), constants.W_OK)) ? null : 'pickerUnwritable'
}

async function listFolder(folder: string): Promise<{ name: string; isFolder: boolean }[]> {
  const found = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const entries = await Promise.all(
    found
      .filter(({ name }) => !name.startsWith('.'))
      .map(async (entry) => ({
        name: entry.name,
        isFolder: entry.isSymbolicLink() ? await isFolder(join(folder, entry.name)) : entry.isDirectory(),
      })),
  )
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  return entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name))
}

async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null))?.isDirectory() ?? false
}

function isAllowed(path: string, mode: number): Promise<boolean> {
  return access(path, mode).then(
    () => true,
    () => false,
  )
}
