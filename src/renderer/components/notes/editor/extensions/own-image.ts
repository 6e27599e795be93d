import { isOwnPicture } from '@shared/notes/pictures'
import type { Editor } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'

/** The files behind pasted pictures, by the pictures' data. */
const pictureFiles = new WeakMap<Editor, Map<string, { file: Blob; address: string }>>()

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
      dom.src = pictureFiles.get(editor)?.get(node.attrs.src)?.address ?? src
      return { dom }
    },
  onDestroy() {
    for (const { address } of pictureFiles.get(this.editor)?.values() ?? []) URL.revokeObjectURL(address)
  },
})

/** The browser takes a second to read 20 MB out of an address, and no time to show the file. */
export function keepPictureFile(editor: Editor, source: string, file: Blob): void {
  const files = pictureFiles.get(editor) ?? new Map<string, { file: Blob; address: string }>()
  pictureFiles.set(editor, files)
  if (!files.has(source)) files.set(source, { file, address: URL.createObjectURL(file) })
}

export function getPictureFile(editor: Editor, source: string): Blob | undefined {
  return pictureFiles.get(editor)?.get(source)?.file
}
