/** The moments of a recording that its notes hold: the marks set while it ran, and the screenshots. */
import type { CloudScreenshot, TranscriptTrim } from '../cloud/transcripts'
import type { Seconds } from '../time/durations'
import { isLeafBlock, leafBlocksOf, type NotesNode, paragraph } from './document'
import { notesMarkdownOf } from './from-html'
import { readNotesMarkdown, writeNotesMarkdown } from './markdown'
import { isOwnPicture } from './pictures'
import { parseTimestamp } from './timestamps'

export interface MomentPin {
  atSec: Seconds
  kind: 'bookmark' | 'screenshot'
}

interface MomentLine {
  atSec: Seconds
  /** The speaker and the words said. Empty when nothing was said around then. */
  quote: string
  /** The words stand in quotation marks, so they are not the person's own. */
  quoted: boolean
}

export interface NotesMoment extends MomentPin, MomentLine {
  picture?: { src: string; alt: string }
}

type NotesPiece =
  | { kind: 'text'; blocks: NotesNode[] }
  /** `source` are the blocks that it was read from. */
  | { kind: 'moment'; moment: NotesMoment; source: NotesNode[] }

const STAMPED_LINE = /^\[~((?:\d{1,2}:)?\d{1,2}:\d{2})\](?:\s+(.*))?$/
/** How older builds marked a moment. */
const BOOKMARK_HEADING = /^#{1,6}\s+Bookmark\s+[-–—]\s+((?:\d{1,2}:)?\d{1,3}:\d{2})$/
const SCREENSHOT_TITLE = /^screenshot-(\d+(?:\.\d+)?)s$/

/** A mark is set as a sentence begins, so it may be a little ahead of its line. */
const PIN_LEAD_SEC = 0.25
/** A shorter id may stand in the notes by chance. */
const SHORTEST_SHOT_ID = 8

/** Null for a line that is no moment. */
export function readMomentLine(line: string): MomentLine | null {
  const text = line.trim().replace(/^>\s*/, '')
  const [, bookmark] = BOOKMARK_HEADING.exec(text) ?? []
  if (bookmark) return { atSec: parseTimestamp(bookmark), quote: '', quoted: false }
  const [, time, quote = ''] = STAMPED_LINE.exec(text) ?? []
  return time ? { atSec: parseTimestamp(time), quote: quote.trim(), quoted: /[“"«„]/.test(quote) } : null
}

/** Cuts the notes where a moment stands between two blocks, in their order. */
export function notesPieces(notes: string): NotesPiece[] {
  return cutAtMoments(readNotes(notes).content ?? [])
}

/** Puts a paragraph under one moment of the notes. `index` counts the moments of `notesPieces`. */
export function addMomentComment(notes: string, index: number, comment: string): string {
  const moments: NotesPiece[] = []
  const content = notesPieces(notes).flatMap((piece) => {
    if (piece.kind === 'text') return piece.blocks
    moments.push(piece)
    return moments.length - 1 === index ? [...piece.source, paragraph(comment)] : piece.source
  })
  return writeNotesMarkdown({ type: 'doc', content })
}

/** The notes without the moments that a trim of the recording leaves out, and their pictures. What was typed stays. */
export function withoutTrimmedMoments(
  notes: string,
  { startSec, endSec }: Pick<TranscriptTrim, 'startSec' | 'endSec'>,
) {
  // A stamp has whole seconds.
  const isKept = ({ atSec }: NotesMoment) => atSec >= Math.floor(startSec) && atSec < endSec
  const keptOf = (blocks: NotesNode[] = []): NotesNode[] =>
    cutAtMoments(blocks).flatMap((piece) => {
      if (piece.kind === 'moment') return isKept(piece.moment) ? piece.source : []
      return piece.blocks.map((block) =>
        isLeafBlock(block.type) ? block : { ...block, content: keptOf(block.content) },
      )
    })
  return writeNotesMarkdown({ type: 'doc', content: keptOf(readNotes(notes).content) })
}

/** In the order of their times. A screenshot of the recording that is in the notes too is one pin. */
export function momentPins(notes: string | null, shots: Pick<CloudScreenshot, 'id' | 'timestamp'>[]): MomentPin[] {
  const pins: MomentPin[] = piecesAtAnyDepth(notes ?? '').flatMap((piece) =>
    piece.kind === 'moment' ? { atSec: piece.moment.atSec, kind: piece.moment.kind } : [],
  )
  for (const { id, timestamp } of shots) {
    const isInNotes = id.length >= SHORTEST_SHOT_ID && notes?.includes(id)
    if (!isInNotes && Number.isFinite(timestamp) && timestamp >= 0) pins.push({ atSec: timestamp, kind: 'screenshot' })
  }
  const bySecond = new Map<string, MomentPin>()
  for (const pin of pins) {
    const key = `${pin.kind} ${Math.round(pin.atSec)}`
    if (!bySecond.has(key)) bySecond.set(key, pin)
  }
  return [...bySecond.values()].sort((a, b) => a.atSec - b.atSec)
}

/** The pins of each line of the transcript. `lineStarts` ascend. */
export function pinsForLines(lineStarts: readonly Seconds[], pins: readonly MomentPin[]): MomentPin[][] {
  const lines: MomentPin[][] = lineStarts.map(() => [])
  for (const pin of pins) {
    const next = lineStarts.findIndex((start) => start > pin.atSec + PIN_LEAD_SEC)
    lines.at(next < 0 ? -1 : Math.max(0, next - 1))?.push(pin)
  }
  return lines
}

interface InlineImageMoment {
  src: string
  /** When it was taken. Null where nothing tells. */
  atSec: Seconds | null
}

/** The pictures in the notes, in their order. */
export function inlineImageMoments(notes: string): InlineImageMoment[] {
  const own = (src: string | undefined, atSec: Seconds | null) => (src && isOwnPicture(src) ? { src, atSec } : [])
  return piecesAtAnyDepth(notes).flatMap((piece) =>
    piece.kind === 'moment'
      ? own(piece.moment.picture?.src, piece.moment.atSec)
      : piece.blocks.flatMap(({ attrs }) => own(attrs?.src, null)),
  )
}

function readNotes(notes: string): NotesNode {
  return readNotesMarkdown(notesMarkdownOf(notes), { keepEmptyLines: true })
}

/** Somebody may set a mark while writing a list. */
function piecesAtAnyDepth(notes: string): NotesPiece[] {
  return cutAtMoments(leafBlocksOf(readNotes(notes)))
}

function cutAtMoments(blocks: NotesNode[]): NotesPiece[] {
  const pieces: NotesPiece[] = []
  const addText = (block: NotesNode) => {
    const last = pieces.at(-1)
    if (last?.kind === 'text') last.blocks.push(block)
    else pieces.push({ kind: 'text', blocks: [block] })
  }
  for (let index = 0; index < blocks.length; index++) {
    const block = blocks[index] as NotesNode
    const { line, own, rest } = readMomentBlock(block)
    const picture = line && !rest ? pictureOf(blocks[index + 1]) : pictureOf(block)
    const atSec = line?.atSec ?? picture?.takenAt
    if (atSec === undefined) {
      addText(block)
      continue
    }
    const kind = picture ? 'screenshot' : 'bookmark'
    const source = line && picture ? blocks.slice(index, ++index + 1) : [own]
    pieces.push({ kind: 'moment', moment: { quote: '', quoted: false, ...line, atSec, kind, picture }, source })
    if (rest) addText(rest)
  }
  return pieces
}

/** `rest` is what the person typed under the moment without starting a new paragraph. */
function readMomentBlock(block: NotesNode): { line: MomentLine | null; own: NotesNode; rest?: NotesNode } {
  const { type, content = [] } = block
  if (type !== 'paragraph' && type !== 'heading') return { line: null, own: block }
  const lineBreak = content.findIndex((node) => node.type === 'hardBreak')
  const first = lineBreak < 0 ? content : content.slice(0, lineBreak)
  const text = first.map((node) => node.text ?? '').join('')
  const line = readMomentLine(type === 'heading' ? `# ${text}` : text)
  if (!line || lineBreak < 0) return { line, own: block }
  return { line, own: { ...block, content: first }, rest: { ...block, content: content.slice(lineBreak + 1) } }
}

function pictureOf(block: NotesNode | undefined) {
  const { src, alt, title } = (block?.type === 'image' && block.attrs) || {}
  const [, takenAt] = SCREENSHOT_TITLE.exec(title ?? '') ?? []
  return src ? { src, alt: alt ?? '', takenAt: takenAt === undefined ? undefined : Number(takenAt) } : undefined
}
