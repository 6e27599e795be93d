/** The large pictures in a page's notes. Each is sent once, and a save then only names it. */
import { AppError } from '@shared/errors'
import type { ShellPage } from '@shell/api'

const picturesOfPages = new WeakMap<ShellPage, Map<string, string>>()

export function keepPicturePart(page: ShellPage, name: string, part: Uint8Array, kind: 'text' | 'file'): void {
  const pictures = picturesOfPages.get(page) ?? new Map<string, string>()
  const text = Buffer.from(part.buffer, part.byteOffset, part.length).toString(kind === 'file' ? 'base64' : 'utf8')
  picturesOfPages.set(page, pictures.set(name, (pictures.get(name) ?? '') + text))
}

export function forgetPictures(page: ShellPage, names: string[]): void {
  for (const name of names) picturesOfPages.get(page)?.delete(name)
}

/** Throws rather than store notes with a part of a picture, or none. */
export function putPicturesIn(page: ShellPage, markdown: string, lengths: Record<string, number>): string {
  return Object.entries(lengths).reduce((text, [name, length]) => {
    const picture = picturesOfPages.get(page)?.get(name)
    if (picture?.length !== length)
      throw new AppError('PICTURE_MISSING', 'A picture in the notes has not arrived whole')
    return text.replaceAll(name, () => picture)
  }, markdown)
}
