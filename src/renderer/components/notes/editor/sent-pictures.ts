/**
 * A picture of many megabytes would stop the page for a second at every save. So it is sent once, in parts between which
 * the page can do other work, and from then on its name stands for it.
 */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { Fragment, type Node } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'

/** Smaller ones travel inside the text. */
const LARGE_FROM = 256 * 1024
/** A multiple of three, so that the Base64 of all parts is that of the file. */
const PART_LENGTH = 768 * 1024

export class SentPictures {
  isSending = false
  /** Once the editor closes, its last save must not come after one of the next editor: what is not sent stays inside. */
  isClosing = false
  private readonly names = new Map<string, string>()
  /** Also of pictures that were sent in part. */
  private readonly usedNames = new Set<string>()
  /** The pictures that a save has stored. */
  private stored = new Set<string>()

  /** `storedNotes` is what the editor was opened with. */
  constructor(private readonly storedNotes: string) {}

  /** What the main process does not have yet. Nothing when the editor closes, which cannot wait. */
  unsentIn(doc: Node): Set<string> {
    return new Set(this.isClosing ? [] : largePicturesOf(doc).filter((source) => !this.names.has(source)))
  }

  /** The notes with an empty line for each of these pictures. Null when one of them is stored, and would be lost. */
  leaveOut(sources: Set<string>, state: EditorState): EditorState | null {
    const emptyLine = state.schema.nodes.paragraph?.create()
    const isStored = (source: string) => this.stored.has(source) || this.storedNotes.includes(source)
    if (!emptyLine || [...sources].some(isStored)) return null
    const { tr } = state
    state.doc.descendants((node, position) => {
      const start = tr.mapping.map(position)
      if (sources.has(node.attrs.src)) tr.replaceWith(start, start + node.nodeSize, emptyLine)
      return !node.isTextblock
    })
    return state.apply(tr)
  }

  markStored(doc: Node): void {
    this.stored = new Set(largePicturesOf(doc))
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
    const names = [...this.usedNames]
    this.usedNames.clear()
    this.names.clear()
    if (names.length > 0) desktop.notes.forgetPictures(names).catch(logFailure('[Editor] forgetting pictures failed:'))
  }

  /** A file goes out sooner as it is than as the text in the notes. */
  async send(sources: Set<string>, fileOf: (source: string) => Blob | undefined): Promise<void> {
    this.isSending = true
    try {
      for (const source of sources) {
        const file = fileOf(source)
        const unreadable = logFailure('[Editor] the file of a picture was not sent, so its text is:')
        const name = (file && (await this.sendFile(source, file).catch(unreadable))) ?? (await this.sendText(source))
        if (name && this.usedNames.has(name)) this.names.set(source, name)
      }
    } finally {
      this.isSending = false
    }
  }

  private newName(): string {
    const name = `picture:${crypto.randomUUID()}`
    this.usedNames.add(name)
    return name
  }

  private async sendFile(source: string, file: Blob): Promise<string | null> {
    const name = this.newName()
    const type = source.slice(0, source.indexOf(',') + 1)
    let sending = desktop.notes.sendPicture(name, new TextEncoder().encode(type), 'text')
    for (let start = 0; start < file.size; start += PART_LENGTH) {
      const [part] = await Promise.all([file.slice(start, start + PART_LENGTH).arrayBuffer(), sending])
      if (this.isClosing) return null
      sending = desktop.notes.sendPicture(name, new Uint8Array(part), 'file')
    }
    await sending
    return name
  }

  private async sendText(source: string): Promise<string | null> {
    const name = this.newName()
    for (let start = 0; start < source.length; start += PART_LENGTH) {
      if (this.isClosing) return null
      // The bridge packs bytes much faster than text.
      await desktop.notes.sendPicture(name, new TextEncoder().encode(source.slice(start, start + PART_LENGTH)), 'text')
    }
    return name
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
