import { isOwnPicture } from '@shared/notes/pictures'
import type { Editor } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'

/** Addresses of the files behind pasted pictures, by the pictures' data. */
const fileAddresses = new WeakMap<Editor, Map<string, string>>()

/** Pasted HTML and typed Markdown can name any address, and none of those is loaded. */
export const OwnImage = Image.extend({
  parseHTML: () => [{ tag: 'img[src]', getAttrs: (image) => isOwnPicture(image.getAttribute('src') ?? '') && null }],
  addInputRules: () => [],
  addNodeView:
    () =>
    ({ editor, node, HTMLAttributes }) => {
      const { src, ...attributes } = HTMLAttributes
      const dom = document.createElement('img')
      for (const [name, value] of Object.entries(attributes)) if (value != null) dom.setAttribute(name, value)
      dom.src = fileAddresses.get(editor)?.get(node.attrs.src) ?? src
      return { dom }
    },
  onDestroy() {
    for (const address of fileAddresses.get(this.editor)?.values() ?? []) URL.revokeObjectURL(address)
  },
})

/** The browser takes a second to read 20 MB out of an address, and no time to show the file. */
export function keepPictureFile(editor: Editor, source: string, file: Blob): void {
  const addresses = fileAddresses.get(editor) ?? new Map<string, string>()
  fileAddresses.set(editor, addresses)
  if (!addresses.has(source)) addresses.set(source, URL.createObjectURL(file))
}
