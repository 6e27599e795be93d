import { type ActionItem, TYPED_FIELDS, type TypedField } from '../cloud/transcripts'
import { nameSpeakersInText, type SpeakerNames } from '../speakers/names'
import { collapseSpaces } from './answer-text'
import { WORDS } from './notes-words'
import { IMPORTANCES, type Importance } from './topics'

export interface ParsedActionItem {
  /** Empty for nobody. */
  owner: string
  action: string
  due: string
  priority: Importance
  /** Ticked where it was written. */
  done?: boolean
  context?: string
  /** With the letters by which the model knew the speakers, who may get their names later. */
  writtenOwner?: string
}

type TypedItem = Pick<ActionItem, TypedField | 'typed'>
type Task = Pick<ActionItem, 'action' | 'owner'> & Pick<ParsedActionItem, 'writtenOwner'>

const BULLET_RE = /^\s*(?:[-*+•]|\d+[.)])\s+(?:\[[ xX]?\]\s+)?(.+)$/
const OWNER_RE = /^\*\*([^*]+?)(?:[:：]\*\*|\*\*\s*[:：])\s*(.*)$/
const NO_ITEMS_RE =
  /^[^\p{L}\p{N}]*(?:(?:there (?:are|were) )?no (?:\w+ )?action items?\b.*|none|n\/a)[^\p{L}\p{N}]*$/iu
const NO_OWNER = /^(?:unassigned|not (?:specified|assigned)|unspecified|unknown|nobody|no one|none|n\/a|tbd)$/i
const GENERIC_SPEAKER_OWNER = /^(?:[Ss]peaker|SPEAKER)[ _]?(?:[A-Z]{1,2}|\d+)?$/
const OWNER_PLACEHOLDER = /^(?:<.*|owner|name|owner name|person|assignee)$/i
/** A bar and a name of one or two words, in the language of the model. An address such as `https://…` is no name. */
const FIELD_START = /\|\s*\**[\p{L}\p{M}]+(?: [\p{L}\p{M}]+)?\**\s*[:：](?!\/)/u
const NO_DUE = /^(?:not specified|unspecified|unknown|none|n\/a|tbd|[-–—]|<.*>)?$/i
/** A model that writes in another language may translate the labels too. */
const TRANSLATIONS = Object.values(WORDS).flatMap((words) => words ?? [])
const FIELD_LABELS = {
  due: labelOf(['Due', ...TRANSLATIONS.map(({ due }) => due)]),
  priority: labelOf(['Priority', ...TRANSLATIONS.map(({ priority }) => priority)]),
  context: labelOf(['Context']),
}
const NOT_SPECIFIED = TRANSLATIONS.map(({ notSpecified }) => notSpecified.toLowerCase())

/** Reads `- **Owner**: action | Due: … | Priority: …`. Everything but the action may be missing. */
export function parseActionItems(section: string): ParsedActionItem[] {
  return section.split('\n').flatMap((line) => {
    const { text: head, fields } = splitActionItem(BULLET_RE.exec(line)?.[1] ?? '')
    const [, owner = '', action = head] = OWNER_RE.exec(head) ?? []
    if (!action.trim() || NO_ITEMS_RE.test(action) || /^<.*>$/.test(action.trim())) return []
    const priority = readField(fields, 'priority').toLowerCase()
    const context = readField(fields, 'context')
    return {
      owner: owner.trim(),
      action: action.trim(),
      due: dueOf(fields),
      priority: IMPORTANCES.find((value) => priority.startsWith(value.toLowerCase())) ?? 'Medium',
      ...(context && { context }),
    }
  })
}

/** `Compare A | B | Due: Friday` gives `Compare A | B` and `Due: Friday`: a bar may also stand in the text. */
export function splitActionItem(item: string): { text: string; fields: string[] } {
  const start = item.search(FIELD_START)
  const text = start < 0 ? item : item.slice(0, start)
  const fields = start < 0 ? [] : item.slice(start + 1).split('|')
  return { text: text.replace(/[\s|]+$/, ''), fields: fields.map((field) => field.trim()) }
}

/** Also true of an empty section. Expects no heading. */
export function saysNoActionItems(section: string): boolean {
  return section.split('\n').every((line) => !line.trim() || NO_ITEMS_RE.test(line))
}

/** An item that needs no change is returned as the same object. */
export function polishActionItems(items: ParsedActionItem[]): ParsedActionItem[] {
  return items.map((item) => {
    const owner = normaliseActionItemOwner(item.owner)
    const action = collapseSpaces(item.action.replaceAll('**', ''))
    const due = readDate(item.due)
    return owner === item.owner && action === item.action && due === item.due ? item : { ...item, owner, action, due }
  })
}

/** The fields of `item` that a person has typed once `edit` is stored. A form also sends what was left as it is. */
export function typedAfter(item: TypedItem, edit: Partial<TypedItem>): TypedField[] | undefined {
  const isChanged = (name: TypedField) => edit[name] !== undefined && (edit[name] || null) !== (item[name] || null)
  const typed = TYPED_FIELDS.filter((name) => item.typed?.includes(name) || isChanged(name))
  return typed.length > 0 ? typed : undefined
}

/**
 * For each item the one of an earlier list that has the same text, and is taken out of that list. Two people may have the
 * same task: each gets their own, whatever the order.
 */
export function takeSameItems<Item extends Task>(items: readonly Task[], earlier: Item[]): (Item | undefined)[] {
  const hasSameText = (a: Task, b: Task) => a.action.trim() === b.action.trim()
  const take = (isMeant: (item: Item) => boolean) => {
    const place = earlier.findIndex(isMeant)
    return place < 0 ? undefined : earlier.splice(place, 1)[0]
  }
  const own = items.map((item) => take((each) => hasSameText(each, item) && ownerOf(each) === ownerOf(item)))
  return items.map((item, index) => own[index] ?? take((each) => hasSameText(each, item)))
}

function ownerOf({ writtenOwner, owner }: Task): string {
  return writtenOwner || owner || ''
}

/** What a person typed into an item, for one with the same text that takes its place. */
export function typedInto(item: TypedItem): Partial<TypedItem> {
  const { typed } = item
  return typed ? { typed, ...Object.fromEntries(typed.map((name) => [name, item[name]])) } : {}
}

/** Returns "" for a speaker who has no name yet. */
export function nameActionItemOwner(writtenOwner: string, names: SpeakerNames): string {
  return normaliseActionItemOwner(nameSpeakersInText(writtenOwner, names))
}

/** Returns "" for an owner who is no particular person. */
export function normaliseActionItemOwner(raw: unknown): string {
  if (typeof raw !== 'string') return ''
  const inside = /^[([（]([^()[\]（）]*)[)\]）]$/.exec(raw.trim())?.[1]
  const unqualified = inside ?? raw.replace(/\s*[([（][^)\]）]*[)\]）]/g, '')
  const owner = unqualified.replace(/^[\s,;:*_–—-]+|[\s,;:*_–—-]+$/g, '')
  return [NO_OWNER, GENERIC_SPEAKER_OWNER, OWNER_PLACEHOLDER].some((pattern) => pattern.test(owner)) ? '' : owner
}

/** The date among the fields of `splitActionItem`, or "". */
export function dueOf(fields: string[]): string {
  return readDate(readField(fields, 'due'))
}

function readDate(due: string): string {
  const date = collapseSpaces(due).replace(/\.$/, '')
  return NO_DUE.test(date) || NOT_SPECIFIED.includes(date.toLowerCase()) ? '' : date
}

function readField(fields: string[], name: keyof typeof FIELD_LABELS): string {
  const label = FIELD_LABELS[name]
  const field = fields.map((text) => text.replaceAll('*', '').trim()).find((text) => label.test(text))
  return field?.replace(label, '').trim() ?? ''
}

function labelOf(names: string[]): RegExp {
  return new RegExp(`^(?:${names.join('|')})\\s*[:：]`, 'i')
}
