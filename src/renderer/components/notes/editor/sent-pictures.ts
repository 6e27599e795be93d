/**
 * A picture of many megabytes would stop the page for a second at every save. So it is sent once, in parts between which
 * the page can do other work, and from then on its name stands for it.
 */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { Fragment, type Node } from '@tiptap/pm/model'

/** Smaller ones travel inside the text. */
const LARGE_FROM = 256 * 1024
const PART_LENGTH = 1024 * 1024

export class SentPictures {
  isSending = false
  /** Once the editor closes, its last save must not come after one of the next editor: what is not sent stays inside. */
  isClosing = false
  private readonly names = new Map<string, string>()

  /** Sends what the main process does not have yet. Undefined when that is nothing: a page that closes cannot wait. */
  send(doc: Node): Promise<void> | undefined {
    if (this.isClosing) return undefined
    const unsent = largePicturesOf(doc).filter((source) => !this.names.has(source))
    return unsent.length > 0 ? this.sendAll(unsent) : undefined
  }

  /** The same document, position for position, with names in place of the pictures that were sent. */
  nameIn(doc: Node): { doc: Node; lengths: Record<string, number> } {
    const lengths: Record<string, number> = {}
    const nameAll = (node: Node): Node => {
      if (node.isTextblock || node.isText) return node
      const source: string = node.attrs.src ?? ''
      const name = this.names.get(source)
      if (name) {
        lengths[name] = source.length
        return node.type.create({ ...node.attrs, src: name })
      }
      const children = node.children.map(nameAll)
      return children.every((child, index) => child === node.child(index)) ? node : node.copy(Fragment.from(children))
    }
    return { doc: nameAll(doc), lengths }
  }

  /** After a failed save nobody knows what has arrived. */
  forget(): void {
    const names = [...this.names.values()]
    this.names.clear()
    if (names.length > 0) desktop.notes.forgetPictures(names).catch(logFailure('[Editor] forgetting pictures failed:'))
  }

  private async sendAll(sources: string[]): Promise<void> {
    this.isSending = true
    const encoder = new TextEncoder()
    try {
      for (const source of new Set(sources)) {
        const name = `picture:${crypto.randomUUID()}`
        for (let start = 0; start < source.length; start += PART_LENGTH) {
          if (this.isClosing) return
          // The bridge packs bytes much faster than text.
          await desktop.notes.sendPicture(name, encoder.encode(source.slice(start, start + PART_LENGTH)))
        }
        this.names.set(source, name)
      }
    } finally {
      this.isSending = false
    }
  }
}

function largePicturesOf(doc: Node): string[] {
  const sources: string[] = []
  doc.descendants((node) => {
    const source: string = node.attrs.src ?? ''
    if (source.length >= LARGE_FROM && source.slice(0, 64).includes(';base64,')) sources.push(source)
    return !node.isTextblock
  })
  return sources
}
