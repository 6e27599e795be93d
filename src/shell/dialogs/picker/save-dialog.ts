/*
 * Asks where to save and goes on asking until there is a path that is free, may be replaced, or
 * was cancelled. The system's dialog comes first, and the window of our own steps in only when
 * that answers undefined. The chosen path then gets an extension if it lacks one, which can make
 * it the name of another file, so a question about replacing may follow. A refusal starts the next
 * round in the folder and with the name that were refused.
 */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute } from 'node:path'
import type { SaveDialogOptions } from '../../api'
import type { DialogHost } from '..'
import { showMessageBox } from '../message-box'
import { askInOwnWindow } from './own-window'
import type { PickerRequest } from './request'
import { askSystem } from './system'

export async function showSaveDialog(host: DialogHost, options: SaveDialogOptions): Promise<string | null> {
  const { defaultPath = '', ...rest } = options
  // A default path that is only a name yields '', which never exists, so the downloads folder is
  // next and the home folder last.
  const folders = [isAbsolute(defaultPath) ? dirname(defaultPath) : '', host.app.getFolder('downloads')]
  let request: PickerRequest = {
    ...rest,
    kind: 'save',
    folder: folders.find(existsSync) ?? homedir(),
    name: basename(defaultPath),
  }

  for (;;) {
    const systemAnswer = await askSystem(host, request)
    const chosen = systemAnswer === undefined ? await askInOwnWindow(host, request) : systemAnswer
    if (!chosen) return null
    const path = withExtension(chosen, options.filters)
    // A dialog of the system has asked about the name that it saw, but knows nothing of an extension that we add.
    const wasAsked = path === systemAnswer
    if (wasAsked || !existsSync(path) || (await mayReplace(host, request, path))) return path
    request = { ...request, folder: dirname(path), name: basename(path) }
  }
}

function withExtension(path: string, filters: SaveDialogOptions['filters']): string {
  const extensions = filters.flatMap((filter) => filter.extensions)
  // Without filters this is '*', and the path stays as it was typed.
  const [first = '*'] = extensions
  const isListed = extensions.some((extension) => path.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
  // "Minutes 12.03.2026", "Plan v1.2" and "Call 9.30am" have none yet. "7z" is one.
  const isOwnChoice = extensions.includes('*') && /\.\d?[a-z]\w*$/i.test(path)
  // With the extensions txt and md, "notes" becomes "notes.txt" and "notes.MD" stays. With pdf and
  // then *, "a.7z" stays too, but "Plan v1.2" becomes "Plan v1.2.pdf".
  return first === '*' || isListed || isOwnChoice ? path : `${path}.${first}`
}

async function mayReplace(
  { supervisor, text }: DialogHost,
  { title, parent }: PickerRequest,
  path: string,
): Promise<boolean> {
  const answer = await showMessageBox(supervisor, {
    type: 'warning',
    title,
    message: text('replaceFileMessage', { name: basename(path) }),
    detail: text('replaceFileDetail'),
    buttons: [text('replaceFile'), text('keepFile')],
    defaultId: 1,
    cancelId: 1,
    parent,
  })
  // Button 0 replaces; the default and the cancel button are both 1, which keeps the file.
  return answer === 0
}
