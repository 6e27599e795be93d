import { escapePattern } from '@shared/text/escape-pattern'

/** A piece of running text, or the field whose value holds the text. */
export type Match = Range | HTMLInputElement | HTMLTextAreaElement

const TEXT_INPUT_TYPES = new Set(['text', 'search', 'email', 'url', 'tel', 'number'])

/** Every visible place of a text, in reading order and in either case. A match may span inline elements. */
export function findMatches(root: Element, text: string): Match[] {
  const pattern = new RegExp(escapePattern(text).replace(/\s+/g, '\\s+'), 'giu')
  const matches: Match[] = []
  let run: Text[] = []

  function endRun(): void {
    for (const range of rangesIn(run, pattern)) matches.push(range)
    run = []
  }

  function visit(element: Element): void {
    const { display, visibility } = getComputedStyle(element)
    if (display === 'none' || (display !== 'contents' && !element.checkVisibility())) return
    const breaksText = !/^(inline|contents)$/.test(display) || element instanceof HTMLBRElement
    if (breaksText) endRun()
    if (isTextField(element)) {
      if (visibility === 'visible') for (const _ of element.value.matchAll(pattern)) matches.push(element)
      return
    }
    for (const child of element.childNodes) {
      if (child instanceof Element) visit(child)
      else if (child instanceof Text && visibility === 'visible') run.push(child)
    }
    if (breaksText) endRun()
  }

  visit(root)
  endRun()
  return matches
}

function isTextField(element: Element): element is HTMLInputElement | HTMLTextAreaElement {
  return (
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && TEXT_INPUT_TYPES.has(element.type))
  )
}

function* rangesIn(run: Text[], pattern: RegExp): Generator<Range> {
  let index = 0
  let passed = 0
  /** Offsets only grow, so each call goes on where the last one stopped. */
  function locate(offset: number): [Text, number] {
    let node = run[index] as Text
    while (offset >= passed + node.length) {
      passed += node.length
      node = run[++index] as Text
    }
    return [node, offset - passed]
  }

  const whole = run.map((node) => node.data).join('')
  for (const found of whole.matchAll(pattern)) {
    const range = new Range()
    range.setStart(...locate(found.index))
    const [node, last] = locate(found.index + found[0].length - 1)
    range.setEnd(node, last + 1)
    yield range
  }
}
