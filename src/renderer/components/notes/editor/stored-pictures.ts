/** The pictures of a running meeting are stored beside its notes, so that the notes stay small. */
import { storePicture } from '@renderer/lib/note-pictures'
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { showAsBefore } from './extensions/own-image'

/** Screenshots come inside the text, and so does what was copied from other notes. */
export async function storeEmbeddedPictures(meetingSessionId: string, editor: Editor): Promise<void> {
  for (const embedded of new Set(embeddedPicturesOf(editor.state.doc).map(({ source }) => source))) {
    const [type = '', data = ''] = embedded.slice('data:'.length).split(';base64,')
    const stored = await storePicture(meetingSessionId, type, data)
    if (editor.isDestroyed) return
    showAsBefore(editor, stored, embedded)
    const { tr } = editor.state
    for (const { source, position } of embeddedPicturesOf(tr.doc)) {
      if (source === embedded) tr.setNodeAttribute(position, 'src', stored)
    }
    // Undo leaves out this step alone.
    editor.view.dispatch(tr.setMeta('addToHistory', false))
  }
}

function embeddedPicturesOf(doc: Node): { source: string; position: number }[] {
  const pictures: { source: string; position: number }[] = []
  doc.descendants((node, position) => {
    const source: string = node.attrs.src ?? ''
    if (source.startsWith('data:') && source.slice(0, 64).includes(';base64,')) pictures.push({ source, position })
    return !node.isTextblock
  })
  return pictures
}
