/** Notes that an older editor stored as HTML. */

const STARTS_AS_HTML = /^\s*(?:<!--[^>]*-->\s*)*<(?:p|div|h[1-6]|ul|ol|blockquote|pre|img|hr|br)\b/i
/**
 * Cuts the HTML into comments, tags and text. Quoted attribute values are taken whole, so a ">"
 * inside one does not end the tag. The last alternative takes a "<" that begins no tag, so that
 * character is kept as text.
 */
const PIECE = /<!--[\s\S]*?-->|<(\/?)([a-z][a-z\d]*)((?:"[^"]*"|'[^']*'|[^'">])*)>|[^<]+|</gi
const AI_MARKER = /^<!--\s*(ai-(?:start|end))\s*-->$/
const EMPHASIS = new Map([
  ...['strong', 'b'].map((tag) => [tag, '**'] as const),
  ...['em', 'i'].map((tag) => [tag, '*'] as const),
  ...['s', 'del'].map((tag) => [tag, '~~'] as const),
  ['code', '`'],
])
const ENTITIES = new Map(Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ' }))

/** Markdown comes back unchanged. */
export function notesMarkdownOf(notes: string): string {
  // Both ends have to look like HTML. Markdown that opens with a tag but ends in plain words stays
  // as it is.
  return STARTS_AS_HTML.test(notes) && notes.trimEnd().endsWith('>') ? htmlToMarkdown(notes) : notes
}

function htmlToMarkdown(html: string): string {
  /** The open lists, each with the number of its last item, or null for bullets. */
  const lists: (number | null)[] = []
  let markdown = ''
  for (const [piece, slash, name = '', attributes = ''] of html.matchAll(PIECE)) {
    const marker = AI_MARKER.exec(piece)?.[1]
    if (marker) markdown += `\n<!--${marker}-->\n`
    else if (piece.startsWith('<!--')) continue
    else if (name) markdown += tag(name.toLowerCase(), slash === '/', attributes, lists)
    else markdown += decode(piece.replace(/\s+/g, ' '))
  }
  // Blanks at line ends go first. Otherwise a line of blanks would break up a run of line ends and
  // keep it from being shortened.
  return markdown
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

function tag(name: string, closes: boolean, attributes: string, lists: (number | null)[]): string {
  const emphasis = EMPHASIS.get(name)
  if (emphasis) return emphasis
  if (/^h[1-6]$/.test(name)) return closes ? '\n\n' : `\n\n${'#'.repeat(Number(name[1]))} `
  switch (name) {
    case 'ul':
    case 'ol':
      if (closes) lists.pop()
      else lists.push(name === 'ol' ? 0 : null)
      // The depth is taken after the push or pop, so only the outermost list gets empty lines
      // round it.
      return lists.length > (closes ? 0 : 1) ? '' : '\n\n'
    case 'li':
      return closes ? '' : openItem(lists)
    case 'p':
    case 'div':
      // Inside a list, the text stays on the line of its bullet.
      return lists.length > 0 ? '' : '\n\n'
    case 'br':
      return '\n'
    case 'hr':
      return '\n\n---\n\n'
    case 'img':
      return picture(attributes)
    default:
      return ''
  }
}

function openItem(lists: (number | null)[]): string {
  const last = lists.at(-1) ?? null
  // Counting goes on in the shared array: the 0 of a new ordered list becomes 1 for its first
  // item.
  if (last !== null) lists[lists.length - 1] = last + 1
  return `\n${'    '.repeat(Math.max(0, lists.length - 1))}${last === null ? '-' : `${last + 1}.`} `
}

function picture(attributes: string): string {
  // One of the two quote groups is undefined, and join turns it into nothing. The name must follow
  // a space or the start, so "data-src" is not read as "src".
  const attribute = (name: string) =>
    decode(
      new RegExp(`(?:^|\\s)${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i').exec(attributes)?.slice(1).join('') ?? '',
    )
  const [source, title] = [attribute('src'), attribute('title')]
  return source ? `\n\n![${attribute('alt')}](${source}${title && ` "${title}"`})\n\n` : ''
}

function decode(text: string): string {
  // Six digits stay below the highest code point, 1,114,111, so fromCodePoint cannot throw.
  // Unknown names stay as written.
  return text.replace(/&(?:#(\d{1,6})|(\w+));/g, (entity, code, name) =>
    code ? String.fromCodePoint(Number(code)) : (ENTITIES.get(name) ?? entity),
  )
}
