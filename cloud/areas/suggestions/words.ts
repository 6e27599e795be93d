/** How suggestions compare names and titles. */
import { fold, foldAccents } from '@shared/text/fold'
import { segmentWords, UNSPACED } from '@shared/text/unspaced'

export interface Word {
  text: string
  /** The same for "Café" and "cafe". */
  key: string
}

/** Only a dictionary finds the words of these scripts. */
const IS_UNSPACED = new RegExp(`[${UNSPACED}]`, 'u')

const MOST_REMEMBERED = 20_000
const remembered = new Map<string, Word[]>()

/** After each change, all titles are compared again, and nearly all of them are the same. */
export function wordsOf(text: string): Word[] {
  const known = remembered.get(text)
  if (known) return known
  if (remembered.size >= MOST_REMEMBERED) remembered.clear()
  const words = splitWords(text)
  remembered.set(text, words)
  return words
}

function splitWords(text: string): Word[] {
  const words = IS_UNSPACED.test(text)
    ? Array.from(segmentWords(text), ({ segment }) => segment)
    : (text.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [])
  return words.map((word) => ({ text: word, key: fold(foldAccents(word)) })).filter(({ key }) => key !== '')
}

/** The words of a text with a blank around each, so that one phrase is found in another as whole words. */
export function phraseOf(text: string): string {
  return ` ${wordsOf(text)
    .map(({ key }) => key)
    .join(' ')} `
}

const ORDINARY = `recording recordings meeting meetings call calls audio video voice memo note notes untitled transcript
  interview session weekly daily monthly sync standup with from this that about and the for new
  aufnahme besprechung enregistrement réunion grabación reunión registrazione riunione gravação reunião nagranie spotkanie`

/** Names of days and months, as titles have them in the languages of most users. */
function calendarWords(): string[] {
  const days = Array.from({ length: 12 }, (_, index) => new Date(2024, index, index + 1))
  return ['en', 'de', 'fr', 'es', 'it', 'pt', 'nl', 'pl', 'sv', 'da', 'nb', 'fi', 'cs', 'tr', 'ru', 'uk'].flatMap(
    (language) =>
      (['long', 'short'] as const).flatMap((width) => {
        const format = new Intl.DateTimeFormat(language, { weekday: width, month: width, day: 'numeric' })
        return days.map((day) => format.format(day))
      }),
  )
}

let tellNothing: Set<string> | undefined

/** A word that says something of what a recording is about: no number, no date, none that half of all titles have. */
export function isTelling({ key }: Word): boolean {
  tellNothing ??= new Set([ORDINARY, ...calendarWords()].flatMap(wordsOf).map((word) => word.key))
  const isLong = IS_UNSPACED.test(key) ? [...key].length >= 2 : key.length >= 4
  return isLong && !/^\p{N}/u.test(key) && !tellNothing.has(key)
}

/** How many letters must be changed, added or left out; more than 2 counts as 3. */
export function distanceBetween(a: string, b: string): number {
  const [from, to] = [[...a], [...b]]
  if (Math.abs(from.length - to.length) > 2) return 3
  let row = to.map((_, index) => index + 1)
  for (const [index, letter] of from.entries()) {
    let diagonal = index
    let left = index + 1
    row = row.map((above, place) => {
      left = Math.min(above + 1, left + 1, diagonal + Number(letter !== to[place]))
      diagonal = above
      return left
    })
  }
  return Math.min(row.at(-1) ?? from.length, 3)
}
