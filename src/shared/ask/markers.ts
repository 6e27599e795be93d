/** Code stays as it is: fenced blocks, and spans on one line. */
const CODE = /(```[\s\S]*?```|`[^`\n]*`)/
/** "[1, 2]", but not the text of a link. */
const GROUP = /\[([^[\]\n]+)\](?!\()/g
const SEPARATOR = /\s*[,;&]\s*|\s+and\s+/i
const TIME = String.raw`\d{1,2}(?::\d{2}){1,2}`
const NUMBER_AND_TIME = new RegExp(String.raw`^(\d{1,3})(?:\s+(?:at\s+)?${TIME})?$`, 'i')
const ONLY_TIME = new RegExp(`^${TIME}$`)

/**
 * Models group their references in many ways: "[1, 2]", "[1 at 1:35]". Each becomes a marker of its own, "[1][2]". Without
 * a time such a group can be anything, so all of its numbers must be known.
 */
export function normalizeInlineCitations(text: string, known?: ReadonlySet<number>): string {
  if (!text.includes('[')) return text
  return text
    .split(CODE)
    .map((piece, index) =>
      index % 2 === 1 ? piece : piece.replace(GROUP, (group, inside) => rewrite(group, inside, known)),
    )
    .join('')
}

function rewrite(group: string, inside: string, known?: ReadonlySet<number>): string {
  if (/^\d+$/.test(inside)) return group
  const refs: number[] = []
  let isTimed = false
  /** Whether the last number may still get a time. */
  let awaitsTime = false
  for (const part of inside.trim().split(SEPARATOR)) {
    const number = NUMBER_AND_TIME.exec(part)?.[1]
    if (number) {
      const hasTime = part !== number
      refs.push(Number(number))
      isTimed ||= hasTime
      awaitsTime = !hasTime
    } else if (ONLY_TIME.test(part) && awaitsTime) {
      isTimed = true
      awaitsTime = false
    } else {
      return group
    }
  }
  if (refs.length === 0 || (!isTimed && (refs.length < 2 || !refs.every((ref) => known?.has(ref))))) return group
  return [...new Set(refs)].map((ref) => `[${ref}]`).join('')
}
