import { logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { readNotesMarkdown } from '@shared/notes/markdown'
import { Slice } from '@tiptap/pm/model'
import type { EditorProps, EditorView } from '@tiptap/pm/view'
import type { NotesEditorHandle } from '../contract'
import { notesWords } from '../words'
import type { NotesEditor } from './notes-editor'
import PictureReader from './picture-reader?worker&inline'

const BULLET = /^[•◦▪‣·∙][^\S\n]*/gm
const MARKDOWN_BLOCK = /^(?:#{1,6}|[-*>]|\d+\.) \S/m

/** Pictures and Markdown text. Everything else is left to the editor. */
export function pasteAndDropProps(notes: NotesEditor): EditorProps {
  return {
    handlePaste(view, { clipboardData }) {
      const picture = [...(clipboardData?.items ?? [])].find(isPicture)
      if (!picture) return pasteMarkdownText(view, clipboardData)
      const file = picture.getAsFile()
      if (file) insertPictureFile(notes, file)
      return true
    },
    handleDrop(_view, { dataTransfer }, _slice, isMovedInside) {
      const file = isMovedInside ? undefined : [...(dataTransfer?.files ?? [])].find(isPicture)
      if (file) insertPictureFile(notes, file)
      return Boolean(file)
    },
  }
}

function isPicture({ type }: { type: string }): boolean {
  return type.startsWith('image/')
}

function pasteMarkdownText(view: EditorView, clipboard: DataTransfer | null): boolean {
  const { state } = view
  const text = clipboard?.types.includes('text/html') ? '' : (clipboard?.getData('text/plain') ?? '')
  if (!MARKDOWN_BLOCK.test(text) || state.selection.$from.parent.type.spec.code) return false
  const { content } = state.schema.nodeFromJSON(readNotesMarkdown(text))
  view.dispatch(state.tr.replaceSelection(new Slice(content, 0, 0)).scrollIntoView())
  return true
}

/** It lands where the cursor is once the file is stored or read. */
function insertPictureFile(notes: NotesEditor, file: File): void {
  const insert = async () => {
    try {
      notes.insertImage({ src: await sourceOf(notes, file) }, file)
    } catch {
      notify('error', getT(notesWords).t('notesPictureFailed'))
    }
  }
  const insertion = insert()
  notes.onPictureComing?.(insertion)
}

/** What could not be stored goes into the text, whose save is tried again until it succeeds. */
async function sourceOf(notes: NotesEditor, file: File): Promise<string> {
  const notStored = logFailure('[Editor] a picture was not stored, so it goes into the text:')
  return (await notes.storePicture?.(file).catch(notStored)) ?? readAsDataUrl(file)
}

function readAsDataUrl(file: File): Promise<string> {
  const reader = new PictureReader()
  const reading = new Promise<string>((resolve, reject) => {
    reader.onerror = reject
    reader.onmessage = ({ data }: MessageEvent<string | null>) => (data ? resolve(data) : reject())
  })
  reader.postMessage(file)
  return reading.finally(() => reader.terminate())
}

export function choosePicture(notes: NotesEditor): void {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*' })
  input.onchange = () => {
    const file = [...(input.files ?? [])].find(isPicture)
    if (file) insertPictureFile(notes, file)
  }
  input.click()
}

export async function pasteText(view: EditorView): Promise<void> {
  try {
    const text = await navigator.clipboard.readText()
    if (text) view.pasteText(text)
  } catch (error) {
    console.error('[Editor] Paste failed:', error)
  }
}

/** Appends, and leaves the rest of the document with its times and AI ranges as it is. */
export async function pasteAsMarkdown(notes: NotesEditorHandle): Promise<void> {
  try {
    notes.insertAtEnd((await navigator.clipboard.readText()).replace(BULLET, '- '))
  } catch (error) {
    console.error('[Editor] Paste as Markdown failed:', error)
  }
}
