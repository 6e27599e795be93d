import { logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { markdownToRichCopy } from '@renderer/lib/markdown/copy'
import { notify } from '@renderer/lib/notify'
import { leafBlocksOf } from '@shared/notes/document'
import { readNotesMarkdown, writeNotesMarkdown } from '@shared/notes/markdown'
import { isSafeLink } from '@shared/notes/markdown/read-inline'
import { withoutOwnPictures } from '@shared/notes/pictures'
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorProps, EditorView } from '@tiptap/pm/view'
import type { NotesEditorHandle } from '../contract'
import { notesWords } from '../words'
import { toNotesNode } from './editor-markdown'
import type { NotesEditor } from './notes-editor'
import { hasWords, tidyPastedHtml } from './pasted-html'
import PictureReader from './picture-reader?worker&inline'

const BULLET = /^([^\S\n]*)[•◦▪‣·∙][^\S\n]*/gm
const MARKDOWN_BLOCK = /^(?:#{1,6}|[-*>]|\d+\.) \S/m
/** Markdown would take the second line into the list. */
const LINE_AFTER_LIST = /^([^\S\n]*(?:[-*+]|\d+\.) .*)\n(?![\s>#]|[-*+] |\d+\. )/gm

/** Pictures, Markdown text and links. Everything else is left to the editor. */
export function pasteAndDropProps(notes: NotesEditor): EditorProps {
  return {
    handlePaste(view, { clipboardData }, slice) {
      const html = clipboardData?.getData('text/html') ?? ''
      const picture = [...(clipboardData?.items ?? [])].find(isPicture)
      // Word and Excel add a picture of the copied words.
      if (!picture || hasWords(html)) {
        const words = slice.content.textBetween(0, slice.content.size, '\n')
        return pasteLink(notes, words) || (!html && pasteMarkdownText(view, clipboardData?.getData('text/plain') ?? ''))
      }
      const file = picture.getAsFile()
      if (file) insertPictureFile(notes, file)
      return true
    },
    handleDrop(_view, { dataTransfer }, _slice, isMovedInside) {
      const file = isMovedInside ? undefined : [...(dataTransfer?.files ?? [])].find(isPicture)
      if (file) insertPictureFile(notes, file)
      return Boolean(file)
    },
    clipboardTextParser: readPlainText,
    clipboardTextSerializer: copiedText,
    transformPastedHTML: tidyPastedHtml,
    transformPasted: (slice, { state }) => asListItems(slice, state.selection.$from),
  }
}

/** With its empty lines, which ProseMirror leaves out. */
function readPlainText(text: string, $context: ResolvedPos): Slice {
  const { schema } = $context.doc.type
  const lines = text.split(/\r\n?|\n/).map((line) => (line ? [schema.text(line, $context.marks())] : []))
  return new Slice(Fragment.from(lines.map((line) => schema.node('paragraph', null, line))), 1, 1)
}

/** Bullets and numbers go along, unless it is only a part of one line. */
function copiedText({ content }: Slice): string {
  const blocks = content.content.map(toNotesNode)
  if (blocks.flatMap(leafBlocksOf).length < 2) return content.textBetween(0, content.size, '', '\n')
  return markdownToRichCopy(withoutOwnPictures(writeNotesMarkdown({ type: 'doc', content: blocks }))).text
}

function isPicture({ type }: { type: string }): boolean {
  return type.startsWith('image/')
}

/** An address makes a link of the selected words, and the writing goes on behind them. */
function pasteLink({ tiptap }: NotesEditor, address: string): boolean {
  const { selection } = tiptap.state
  if (!(selection instanceof TextSelection) || selection.empty || !isSafeLink(address) || /\s/.test(address))
    return false
  return tiptap.chain().setLink({ href: address }).setTextSelection(selection.to).unsetMark('link').run()
}

function pasteMarkdownText(view: EditorView, text: string): boolean {
  const { schema, selection, tr } = view.state
  const { parent, parentOffset } = selection.$to
  const markdown = unindent(text.replace(/\r\n?/g, '\n')).replace(BULLET, '$1- ').replace(LINE_AFTER_LIST, '$1\n\n')
  if (!MARKDOWN_BLOCK.test(markdown) || parent.type.spec.code) return false
  const { content, openStart, openEnd } = Slice.maxOpen(schema.nodeFromJSON(readNotesMarkdown(markdown)).content)
  // Beside words, a list or a heading keeps a line of its own.
  const isEmptyLine = parent.isTextblock && parent.content.size === 0
  const isAtEnd = parentOffset === parent.content.size
  const slice = new Slice(content, isEmptyLine ? openStart : 0, isAtEnd ? openEnd : 0)
  view.dispatch(tr.replaceSelection(slice).scrollIntoView())
  return true
}

/** For a part of a deeper list, which Markdown would take for code. */
function unindent(text: string): string {
  const [indent = ''] = /^[^\S\n]*/.exec(text) ?? []
  return text.slice(indent.length).replaceAll(`\n${indent}`, '\n')
}

/** Lines that are pasted into a list item become items, each with its own bullet. */
function asListItems(slice: Slice, $cursor: ResolvedPos): Slice {
  const lines = slice.content.content.filter(({ type, content }) => type.name !== 'paragraph' || content.size > 0)
  const [item, list] = $cursor.depth > 2 ? [$cursor.node(-1), $cursor.node(-2)] : []
  if (!item?.type.name.endsWith('Item') || !list || lines.length < 2) return slice
  if (lines.some(({ type }) => type.name !== 'paragraph')) return slice
  const items = lines.map((line) => item.type.create(null, line))
  return new Slice(Fragment.from(list.type.create(null, items)), slice.openStart + 2, slice.openEnd + 2)
}

/** The picture lands at the cursor, once the file is stored or read. */
function insertPictureFile(notes: NotesEditor, file: File): void {
  const askedAt = performance.now()
  const insert = async () => {
    try {
      notes.insertImage({ src: await sourceOf(notes, file) }, { file, askedAt })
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

/** Pastes as the keys do, with formatting and pictures. */
export async function paste(view: EditorView): Promise<void> {
  try {
    const clipboardData = new DataTransfer()
    for (const item of await navigator.clipboard.read()) {
      for (const type of item.types) {
        const content = await item.getType(type)
        if (isPicture({ type })) clipboardData.items.add(new File([content], 'picture', { type }))
        else clipboardData.setData(type, await content.text())
      }
    }
    if (clipboardData.types.length === 0) return
    view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  } catch (error) {
    console.error('[Editor] Paste failed:', error)
  }
}

/** Appends, and leaves the rest of the document with its times and AI ranges as it is. */
export async function pasteAsMarkdown(notes: NotesEditorHandle): Promise<void> {
  try {
    notes.insertAtEnd((await navigator.clipboard.readText()).replace(BULLET, '$1- '))
  } catch (error) {
    console.error('[Editor] Paste as Markdown failed:', error)
  }
}
