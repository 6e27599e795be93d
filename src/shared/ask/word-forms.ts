/** Which words mean the same in a question and in what was said. All of them are folded as the index has them. */

/** Of plurals, cases and tenses in the application's languages. */
const ENDINGS = new Set([
  '',
  ...`s es d ed ing n en e er em ern t te ten st ung ungen in innen se ne ar or arna erna ene et y i a o u ow ie ia ii om
    ami ach ego emu ych ym ymi im ej ł ła ło li ły łem łam lismy as os ado ada ados adas ido ida idos idas an amos emos imos
    ee ees ez ons ent ati ata ato ita ito iti yi yu ler lar leri lari de da den dan nin ssa sta lla lle ta ja
    а я о е ы и у ю ой ей ом ем ам ям ами ями ах ях ов ев ого его ому ему ая яя ые ие ый ий ых их л ла ло ли ть т ет ют`.split(
    /\s+/,
  ),
])
const SHORTEST_STEM = 4

/** "Zugesagt" is of "zusagen", and "geliefert" of "liefern". */
const PARTICIPLE = /^((?:ab|an|auf|aus|bei|ein|mit|nach|um|vor|weg|zu)?)ge(?=.{4,}(?:t|en|d)$)/

/** With so few letters, other endings would make other words: "tax" and "taxi". */
const SHORT_WORD = /^(\p{L}{3})(?:s|en)?$/u
const ARABIC = /\p{Script=Arabic}/u
const ARABIC_ARTICLE = /^(?:[وب]?ال|لل)(?=.{3})/

/** In Slavic languages, from "Ewa" to "Ewie". */
const DECLINED_NAME = /^(\p{L}{2,}?)(?:ie|[aeioyаеиыуюя])$/u

/** What people say when they promise or have something to do, and when they decide. These are beginnings of words. */
const SAME_MEANING = [
  `promis promess promet promett commit versprech versprach versproch zugesag zusag beloof beloofd toegezeg belov lovade
    lovat lovede lovet lupasi lupaa luvan luvat obieca obiecu janji berjanji обеща пообеща`,
  `task todo action aufgab tache tarea tarefa compit taak opgav uppgift oppgav tehtav gorev tugas zadani задач`,
  `decid decis agreed agreement entschied entscheid beschlo beschlie vereinbar besloten besluit afgesproken beslut
    bestamd bestemt besluttet paatti paatet sovittiin postanow zdecydow ustali kararlas sepakat convenu acord acuerd accord
    реши договор`,
].map((beginnings) => beginnings.split(/\s+/))

export function isFormOf(word: string, other: string): boolean {
  let shared = 0
  while (shared < word.length && word[shared] === other[shared]) shared++
  for (let stem = shared; stem >= SHORTEST_STEM; stem--) {
    if (ENDINGS.has(word.slice(stem)) && ENDINGS.has(other.slice(stem))) return true
  }
  return false
}

/** The word, and another that it is a participle of. */
export function withoutParticiple(word: string): string[] {
  return [...new Set([word, word.replace(PARTICIPLE, '$1')])]
}

/** Of a word that is too short for `isFormOf`, or that has its article in front. */
export function shortForms(word: string): string[] {
  const stem = SHORT_WORD.exec(word)?.[1]
  if (stem) return [stem, `${stem}s`, `${stem}en`]
  const noun = ARABIC.test(word) ? word.replace(ARABIC_ARTICLE, '') : ''
  return noun ? ['', 'ال', 'وال', 'بال', 'لل'].map((article) => article + noun) : []
}

/** If the word is somebody's name. */
export function nameForms(word: string): string[] {
  const stem = DECLINED_NAME.exec(word)?.[1]
  return stem ? ['a', 'ie', 'e', 'y', 'i', 'o', 'а', 'я', 'е', 'и', 'ы', 'у', 'ю'].map((ending) => stem + ending) : []
}

/** The beginnings of words that are used for the same. Empty for nearly every word. */
export function sameMeaning(word: string): readonly string[] {
  return SAME_MEANING.find((beginnings) => beginnings.some((each) => word.startsWith(each))) ?? []
}
