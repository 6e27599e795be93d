import { hasStoredPictures } from '@shared/notes/pictures'
import { desktop } from './desktop'

/** For notes that leave the application or outlive their meeting: the pictures themselves in place of their addresses. */
export async function withPictures(markdown: string): Promise<string> {
  return hasStoredPictures(markdown) ? desktop.notes.withPictures(markdown) : markdown
}
