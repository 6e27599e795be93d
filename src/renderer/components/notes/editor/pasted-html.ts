/** Other programs' HTML, with what the notes have no node for put as lines and lists that they do have. */

const BLOCKS = 'p, div, ul, ol, h1, h2, h3, h4, h5, h6, table, blockquote, pre'

export function tidyPastedHtml(html: string): string {
  // Copied from notes, or plain enough.
  if (html.includes('data-pm-slice') || !/<tr|mso-list|type="?checkbox/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  writeWordLists(body)
  writeTasks(body)
  // The inner tables first.
  for (const table of [...body.querySelectorAll('table')].reverse()) {
    const caption = table.caption ? [withContentOf(table.caption, 'p')] : []
    table.replaceWith(...caption, ...[...table.rows].flatMap(writeRow))
  }
  return body.innerHTML
}

export function hasWords(html: string): boolean {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const hidden of body.querySelectorAll('style, script')) hidden.remove()
  return body.textContent.trim() !== ''
}

/** A row of data becomes one line. Mails and old pages also lay out their text by tables: that keeps its own lines. */
function writeRow({ cells }: HTMLTableRowElement): HTMLElement[] {
  const filled = [...cells].filter((cell) => cell.textContent.trim() || cell.querySelector('img'))
  const isLayout = filled.length < 2 || filled.some((cell) => cell.querySelectorAll(BLOCKS).length > 1)
  if (isLayout) return filled.map((cell) => withContentOf(cell, 'div'))
  const line = document.createElement('p')
  for (const cell of cells) {
    for (const block of cell.querySelectorAll(BLOCKS)) block.replaceWith(...block.childNodes)
    line.append(cell.cellIndex > 0 ? ' | ' : '', ...cell.childNodes)
  }
  return [line]
}

/** Word writes a list as paragraphs, each with its level in the style and its bullet in the text. */
function writeWordLists(body: HTMLElement): void {
  /** The open lists, the outermost first. */
  let lists: HTMLElement[] = []
  for (const line of body.querySelectorAll<HTMLElement>('p[style*="mso-list"]')) {
    const bullet = line.querySelector('[style*="mso-list:Ignore" i], [style*="mso-list: Ignore" i]')
    if (!bullet) continue
    if (!lists[0] || line.previousElementSibling !== lists[0]) lists = []
    const level = Number(/level(\d)/.exec(line.getAttribute('style') ?? '')?.[1] ?? 1)
    const depth = Math.min(level, lists.length + 1)
    const tag = /^\s*\w+[.)]/.test(bullet.textContent) ? 'ol' : 'ul'
    lists = lists.slice(0, depth)
    if (lists[depth - 1]?.localName !== tag) {
      const list = document.createElement(tag)
      const parent = lists[depth - 2]?.lastElementChild
      if (parent) parent.append(list)
      else line.before(list)
      lists[depth - 1] = list
    }
    bullet.remove()
    lists[depth - 1]?.append(withContentOf(line, 'li'))
    line.remove()
  }
}

function writeTasks(body: HTMLElement): void {
  for (const box of body.querySelectorAll('li input[type="checkbox"]')) {
    const item = box.closest('li')
    if (!item?.parentElement) continue
    item.parentElement.dataset.type = 'taskList'
    item.dataset.type = 'taskItem'
    item.dataset.checked = String(box.hasAttribute('checked'))
    box.remove()
  }
}

function withContentOf(element: HTMLElement, tag: string): HTMLElement {
  const copy = document.createElement(tag)
  copy.append(...element.childNodes)
  return copy
}
