/**
 * A picture of a running meeting is stored beside its notes. Their Markdown, and that of the recording, has its address on
 * this computer. In all other notes it travels inside the Markdown, as a data URL that may be many megabytes long.
 */
import type { Seconds } from '../time/durations'
import { isSameHeading, readHeadingLine } from './headings'

export const PICTURE_DATA = /data:image\/[\w.+-]+;base64,[A-Za-z0-9+/=]+/g
/** Followed by the id of a picture. A page sends one there to be stored, followed by the id of its meeting. */
export const STORED_PICTURES = '/media/note-picture/'
const STORED_PICTURE = /\/media\/note-picture\/([\w-]+)/g
const PICTURE = /!\[[^\]\n]*\]\(((?:data:image|\/media\/note-picture)\/[^)\s]+)(?: "[^"\n]*")?\)/g
const PLACEHOLDER = '[screenshot]'

/** Loading any other picture would send its address, and any words that a model put into it, to a stranger. */
export function isOwnPicture(source: string): boolean {
  return source.startsWith('data:image/') || source.startsWith(STORED_PICTURES)
}

export function hasStoredPictures(notes: string): boolean {
  return notes.includes(STORED_PICTURES)
}

/** `replace` gets the source and the id of each. */
export function replaceStoredPictures(notes: string, replace: (source: string, id: string) => string): string {
  return notes.replace(STORED_PICTURE, replace)
}

/** By this title a reader finds the moment at which a screenshot was taken. */
export function screenshotTitle(time: Seconds): string {
  return `screenshot-${Math.max(0, Math.floor(time))}s`
}

export function withoutOwnPictures(text: string): string {
  return text.replace(PICTURE, '')
}

/** Notes as a language model gets them: "[screenshot]" in place of each picture. */
export function stripBase64ImagesForLLM(text: string): string {
  if (!text.includes('data:image') && !hasStoredPictures(text)) return text
  return text
    .replace(PICTURE_DATA, PLACEHOLDER)
    .replace(STORED_PICTURE, PLACEHOLDER)
    .replace(/!\[[^\]\n]*\]\(\[screenshot\](?: "[^"\n]*")?\)/g, PLACEHOLDER)
    .replace(/<img\b[^>]*\bsrc=["']?\[screenshot\][^>]*>/gi, PLACEHOLDER)
}

/**
 * Notes that were made on this computer are sent to the cloud without their pictures. In the text that comes back, this
 * puts each where its placeholder stands. Where another computer has removed one, nobody knows which the others are.
 */
export function restorePictures(text: string, copyHere: string): string {
  const pieces = text.split(PLACEHOLDER)
  if (pieces.length === 1) return text
  const pictures = picturesOf(copyHere).filter(({ source }) => !text.includes(source))
  if (pictures.length !== pieces.length - 1) return text
  return pieces.map((piece, index) => piece + (pictures[index]?.markdown ?? '')).join('')
}

/** The reverse of `restorePictures`, for each picture that `copyHere` has, and for each that is stored beside a meeting. */
export function leaveOutPictures(text: string, copyHere: string): string {
  return text.replace(PICTURE, (markdown, source: string) =>
    isEmbedded(source) && !copyHere.includes(source) ? markdown : PLACEHOLDER,
  )
}

function isEmbedded(source: string): boolean {
  return source.startsWith('data:')
}

/** Puts the pictures that a rewrite lost back: at the end of the section with the same heading, else at the end. */
export function reinjectImages(currentNotes: string, newNotes: string): string {
  const kept = new Set(picturesOf(newNotes).map(({ source }) => source))
  const lost = picturesOf(currentNotes).filter(({ source }) => !kept.has(source))
  if (lost.length === 0) return newNotes

  // A line that only repeats the placeholder has done its job.
  const sections = splitAtHeadings(newNotes.replace(/^[ \t]*(?:[-*] )?\[screenshot\][ \t]*(?:\n+|$)/gm, ''))
  for (const { heading, markdown } of lost) {
    const home = sections.find((section) => heading && section.heading && isSameHeading(section.heading, heading))
    const section = home ?? sections.at(-1)
    if (section) section.text = `${section.text.trimEnd()}\n\n${markdown}\n\n`
  }
  return sections
    .map(({ text }) => text)
    .join('')
    .trim()
}

function picturesOf(notes: string) {
  return splitAtHeadings(notes).flatMap(({ heading, text }) =>
    Array.from(text.matchAll(PICTURE), ([markdown, source = '']) => ({ heading, markdown, source })),
  )
}

/** A block's start marker stays with the heading that it stands above, so that no picture lands inside the block. */
function splitAtHeadings(notes: string): { heading: string | undefined; text: string }[] {
  return notes.split(/^(?=<!--ai-start-->\n#{1,6}\s)|^(?<!<!--ai-start-->\n)(?=#{1,6}\s)/m).map((text) => {
    const [first = '', second = ''] = text.split('\n', 2)
    return { heading: readHeadingLine(first.startsWith('#') ? first : second)?.heading, text }
  })
}
