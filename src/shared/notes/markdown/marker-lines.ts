import { AI_END, AI_START, parseAiMarkers } from '../ai-markers'

const MARKER = /(<!--ai-(?:start|end)-->)/
/** What stands before the words of a line: quote marks, a list's bullet, a task's box, then a heading's hashes. */
const LINE_PREFIX = /^((?:[ \t]*(?:>|(?:[-*+]|\d+[.)])[ \t]))*[ \t]*)((?:\[[ xX]\][ \t]+)?(?:#{1,6}[ \t]+)?)/

/**
 * Gives each paired marker a line of its own, indented like the text that follows it. The lexer then meets it between
 * two blocks, at the depth where it belongs. A line that is only partly a model's becomes two paragraphs.
 */
export function isolateMarkers(markdown: string): string {
  const lines: string[] = []
  let waiting: string[] = []
  const push = (line: string) => {
    // A quote's empty line has its marks.
    if (/[^\s>]/.test(line)) {
      const indent = /^[ \t>]*/.exec(line)?.[0]
      lines.push(...waiting.map((marker) => indent + marker))
      waiting = []
    }
    lines.push(line)
  }

  for (const line of withPairedMarkers(markdown).split('\n')) {
    if (!MARKER.test(line)) {
      push(line)
      continue
    }
    const [whole = '', containers = ''] = LINE_PREFIX.exec(line) ?? []
    let prefix = whole
    for (const piece of line.slice(whole.length).split(MARKER)) {
      if (MARKER.test(piece)) waiting.push(piece)
      else if (piece.trim()) {
        push(prefix + (whole || prefix ? piece.trimStart() : piece))
        prefix = containers.replace(/[^>\t]/g, ' ')
      }
    }
  }
  return [...lines, ...waiting].join('\n')
}

function withPairedMarkers(markdown: string): string {
  // A marker takes the line break after it along. That would join two lines, or leave one empty line less.
  const { stripped, blocks } = parseAiMarkers(markdown.replaceAll(`${AI_END}\n`, `${AI_END}\n\n`))
  let text = ''
  let done = 0
  for (const { strippedStart, strippedEnd } of blocks) {
    text += stripped.slice(done, strippedStart) + AI_START + stripped.slice(strippedStart, strippedEnd) + AI_END
    done = strippedEnd
  }
  return text + stripped.slice(done)
}
