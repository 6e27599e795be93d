import { readPictureNow } from '@renderer/lib/note-pictures'
import { isOwnPicture } from '@shared/notes/pictures'
import type { Editor } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'
import { DOMSerializer, type Node, type Schema } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'

/** Where the page has pictures already, by their sources. */
const shownFrom = new WeakMap<Editor, Map<string, string>>()

/** Pasted HTML and typed Markdown can name any address, and none of those is loaded. */
export const OwnImage = Image.extend({
  parseHTML: () => [{ tag: 'img[src]', getAttrs: (image) => isOwnPicture(image.getAttribute('src') ?? '') && null }],
  addInputRules: () => [],
  addProseMirrorPlugins() {
    return [new Plugin({ props: { clipboardSerializer: serializerForCopies(this.editor.schema) } })]
  },
  addNodeView:
    () =>
    ({ editor, node, HTMLAttributes }) => {
      const { src, ...attributes } = HTMLAttributes
      const dom = document.createElement('img')
      for (const [name, value] of Object.entries(attributes)) if (value != null) dom.setAttribute(name, value)
      const address = addressOf(editor, node.attrs.src)
      dom.src = address
      return {
        dom,
        // A picture that gets another source would else be gone for a moment.
        update: ({ type, attrs }) =>
          type === node.type &&
          addressOf(editor, attrs.src) === address &&
          attrs.alt === node.attrs.alt &&
          attrs.title === node.attrs.title,
      }
    },
  onDestroy() {
    for (const address of shownFrom.get(this.editor)?.values() ?? []) URL.revokeObjectURL(address)
  },
})

/** The browser takes a second to read 20 MB out of a source, and no time to show the file. */
export function showFromFile(editor: Editor, source: string, file: Blob): void {
  const addresses = addressesOf(editor)
  if (!addresses.has(source)) addresses.set(source, URL.createObjectURL(file))
}

/** For a picture that gets another source. */
export function showAsBefore(editor: Editor, source: string, earlierSource: string): void {
  addressesOf(editor).set(source, addressOf(editor, earlierSource))
}

/** No other program can reach a picture that is stored beside a meeting. */
function serializerForCopies(schema: Schema): DOMSerializer {
  const { nodes, marks } = DOMSerializer.fromSchema(schema)
  const image = ({ attrs }: Node) => ['img', { ...attrs, src: readPictureNow(attrs.src) }] as const
  return new DOMSerializer({ ...nodes, image }, marks)
}

function addressOf(editor: Editor, source: string): string {
  return shownFrom.get(editor)?.get(source) ?? source
}

function addressesOf(editor: Editor): Map<string, string> {
  const addresses = shownFrom.get(editor) ?? new Map<string, string>()
  shownFrom.set(editor, addresses)
  return addresses
}
