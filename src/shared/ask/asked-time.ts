/** When a question says that something was recorded: "last week", "gestern", "on 12 May". */
import { wordsOf } from './terms'
import { isFormOf } from './word-forms'

export interface AskedTime {
  from: number
  to: number
  /**
   * The question without words such as "last week", which are said in every meeting and mean another week there. The name of
   * a day or month stays: "What is planned for Friday?" is about one that people spoke of.
   */
  rest: string
}

const LANGUAGES = 'en de fr es pt it nl da nb sv fi pl tr id ru ar hi ko ja zh'.split(' ')
const MOST_AGO = { day: 14, week: 8, month: 12, year: 5 }
const MONTHS = 12
const DAYS_OF_WEEK = 7
/** Between the words of these languages there are no spaces. */
const IS_UNSPACED = /^[\p{Script=Han}\p{Script=Hiragana}\d]+$/u
/** "Segunda" is Monday in Portuguese, and "second" where another word than "feira" follows. */
const IS_ORDINAL = /^(?:segunda|terca|quarta|quinta|sexta) (?!feira)/
/** Without a day beside them, these are names or a brand, and neither Portuguese, Polish nor Russian months. */
const NO_MONTHS = /(?<!\p{L}|\d )(?:marco|marca|maj[aą]|марта)(?!\p{L}| \d)/giu
/** Without "hari" before them, these are "your" in Turkish and "week" in Indonesian, rather than Monday and Sunday. */
const NO_WEEKDAYS = /(?<!\p{L}|hari )(?:senin|minggu)(?!\p{L})/giu
const IS_YEAR = /^20\d\d$/
const IS_FRENCH = /^(?:qu|que|qui|quoi|quand|quels?|quelles?|nous|on|avons|est|la|d)$/

interface Span {
  unit: keyof typeof MOST_AGO
  ago: number
}

interface Names {
  /** Longer ones first. */
  phrases: (Span & { words: string[] })[]
  months: Map<string, number>
  weekdays: Map<string, number>
}

let names: Names | undefined

export function readAskedTime(question: string, now: number): AskedTime | null {
  names ??= readNames()
  const words = wordsOf(question)
  const today = new Date(now)
  for (const { words: phrase, ...span } of names.phrases) {
    const [first = ''] = phrase
    if (phrase.length === 1 && IS_UNSPACED.test(first)) {
      // "15天前" is not five days ago.
      const said = new RegExp(`(?<!\\d)${first}`)
      if (said.test(question)) return { ...daysOf(span, today), rest: question.replace(said, ' ') }
      continue
    }
    // Alone, a form is often another word: "todas" is one of "today".
    const at =
      phrase.length === 1
        ? words.indexOf(first)
        : words.findIndex((_, start) => phrase.every((word, index) => isSame(words[start + index], word)))
    // "Here" in German and in Dutch.
    const isMeant = first !== 'hier' || words.some((word) => IS_FRENCH.test(word))
    if (at !== -1 && isMeant) return { ...daysOf(span, today), rest: words.toSpliced(at, phrase.length).join(' ') }
  }
  const dated = wordsOf(question.replace(NO_MONTHS, ' ').replace(NO_WEEKDAYS, ' '))
  const span = readDate(dated, names, today) ?? readWeekday(dated, names, today)
  return span && { ...span, rest: question }
}

/** The last such month or day, unless the year is said too. */
function readDate(words: string[], { months }: Names, today: Date): Omit<AskedTime, 'rest'> | null {
  const at = words.findIndex((word) => months.has(word))
  const month = months.get(words[at] ?? '')
  const day = [words[at - 1], words[at + 1]]
    .map((word) => Number.parseInt(word ?? '', 10))
    .find((n) => n > 0 && n <= 31)
  const namedYear = words.slice(at + 1, at + 4).find((word) => IS_YEAR.test(word))
  // "May" alone is rather the verb.
  if (month === undefined || (!day && !namedYear && (words[at]?.length ?? 0) <= 3)) return null
  const lastYear = today.getFullYear() - (new Date(today.getFullYear(), month, day ?? 1) > today ? 1 : 0)
  const year = Number(namedYear ?? lastYear)
  const to = day ? new Date(year, month, day + 1) : new Date(year, month + 1)
  return { from: new Date(year, month, day ?? 1).getTime(), to: to.getTime() }
}

function readWeekday(words: string[], { weekdays }: Names, today: Date): Omit<AskedTime, 'rest'> | null {
  const name = words.find((word, at) => weekdays.has(word) && !IS_ORDINAL.test(`${word} ${words[at + 1] ?? 'feira'}`))
  const weekday = weekdays.get(name ?? '')
  if (weekday === undefined) return null
  const ago = (today.getDay() - weekday + DAYS_OF_WEEK) % DAYS_OF_WEEK || DAYS_OF_WEEK
  return daysOf({ unit: 'day', ago }, today)
}

function isSame(word: string | undefined, other: string): boolean {
  return word !== undefined && (word === other || isFormOf(word, other))
}

function daysOf({ unit, ago }: Span, today: Date): Omit<AskedTime, 'rest'> {
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()]
  const monday = day - ((today.getDay() + 6) % DAYS_OF_WEEK)
  const startOf = (ago: number) =>
    ({
      day: new Date(year, month, day - ago),
      week: new Date(year, month, monday - DAYS_OF_WEEK * ago),
      month: new Date(year, month - ago),
      year: new Date(year - ago, 0),
    })[unit].getTime()
  return { from: startOf(ago), to: startOf(ago - 1) }
}

/** As each language writes them. */
function readNames(): Names {
  const phrases: Names['phrases'] = []
  const months: Names['months'] = new Map()
  const weekdays: Names['weekdays'] = new Map()
  for (const language of LANGUAGES) {
    const relative = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
    for (const unit of ['day', 'week', 'month', 'year'] as const) {
      for (let ago = 0; ago <= MOST_AGO[unit]; ago++) {
        const words = wordsOf(relative.format(-ago, unit))
        // In Japanese, "3 日前" has a space that nobody types.
        phrases.push({ words: words.every((word) => IS_UNSPACED.test(word)) ? [words.join('')] : words, unit, ago })
      }
    }
    const date = new Intl.DateTimeFormat(language, { month: 'long', day: 'numeric', weekday: 'long', timeZone: 'UTC' })
    const add = (time: number, type: 'month' | 'weekday', to: Map<string, number>, value: number) => {
      const [name = ''] = wordsOf(date.formatToParts(time).find((part) => part.type === type)?.value ?? '')
      if (!/^\d/.test(name)) to.set(name, value)
    }
    for (let month = 0; month < MONTHS; month++) add(Date.UTC(2026, month), 'month', months, month)
    // The first of February 2026 is a Sunday.
    for (let day = 0; day < DAYS_OF_WEEK; day++) add(Date.UTC(2026, 1, day + 1), 'weekday', weekdays, day)
  }
  const charsOf = ({ words }: Names['phrases'][number]) => words.join('').length
  phrases.sort((a, b) => b.words.length - a.words.length || charsOf(b) - charsOf(a))
  return { phrases, months, weekdays }
}
