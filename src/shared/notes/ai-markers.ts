/** In enhanced notes, what a model wrote stands between these two comments, each on a line of its own. */
export const AI_START = '<!--ai-start-->'
export const AI_END = '<!--ai-end-->'

interface AiBlock {
  text: string
  /** Offsets into the text without markers. The end is exclusive. */
  strippedStart: number
  strippedEnd: number
}

const MARKER = /(<!--ai-(?:start|end)-->)\n?/
const BARE_LIST_MARKER = /^([ \t]*(?:[-*+]|\d+\.)(?:[ \t]*\[[ xX]\])?)[ \t]*\r?\n(?:\r?\n)?<!--ai-start-->\r?\n/gm

/** A marker without its partner marks nothing. */
export function parseAiMarkers(markdown: string): { stripped: string; blocks: AiBlock[] } {
  const blocks: AiBlock[] = []
  let stripped = ''
  let open: string | null = null
  for (const piece of repairSplitListItems(markdown).split(MARKER)) {
    if (piece === AI_START) open = ''
    else if (piece !== AI_END) {
      stripped += piece
      if (open !== null) open += piece
    } else if (open !== null) {
      blocks.push({ text: open.trim(), strippedStart: stripped.length - open.length, strippedEnd: stripped.length })
      open = null
    }
  }
  return { stripped, blocks }
}

/** Models like to open a block between a list's bullet and its text. This moves the bullet into the block. */
function repairSplitListItems(markdown: string): string {
  return markdown.replace(BARE_LIST_MARKER, `${AI_START}\n$1 `)
}

/** Marks the lines of a text that a model wrote. `isOwn` is undefined for a line that goes with those above it. */
export function markAiLines(text: string, isOwn: (line: string) => boolean | undefined): string {
  const lines: string[] = []
  let isInBlock = false
  for (const line of text.split('\n')) {
    if (isOwn(line) === isInBlock) {
      // The empty lines after a block are not in it.
      if (isInBlock) lines.splice(lines.findLastIndex((above) => above.trim()) + 1, 0, AI_END)
      else lines.push(AI_START)
      isInBlock = !isInBlock
    }
    lines.push(line)
  }
  return [...lines, ...(isInBlock ? [AI_END] : [])].join('\n')
}

/** Removes the markers and keeps what the model wrote: for export and copying. */
export function stripAiMarkers(text: string): string {
  return text.replace(/<!--ai-start-->\n?|\n?<!--ai-end-->/g, '')
}

/** The text round the first complete block, and inside it. Null when there is none. */
function cutAtAiBlock(text: string): { before: string; inside: string; after: string } | null {
  const start = text.indexOf(AI_START)
  const end = start < 0 ? -1 : text.indexOf(AI_END, start)
  if (end < 0) return null
  return {
    before: text.slice(0, start),
    inside: text.slice(start + AI_START.length, end),
    after: text.slice(end + AI_END.length),
  }
}

/** Removes the first block with its text. */
function stripAiBlock(text: string): string {
  const cut = cutAtAiBlock(text)
  return cut ? [cut.before.trimEnd(), cut.after.trimStart()].filter(Boolean).join('\n\n') : text
}

export function stripAllAiBlocks(text: string): string {
  let rest = text
  while (cutAtAiBlock(rest)) rest = stripAiBlock(rest)
  return rest
}
