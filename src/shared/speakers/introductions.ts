/** Reads the name out of what somebody says to introduce themselves. */

const END_OF_WORD = String.raw`[\s,.;:!?、。，！？]`

const INTRODUCTIONS: Record<string, RegExp[]> = {
  en: [/\bmy name(?:['’]s| is)\s+(.+)/iu, /\b(?:i['’]m|i am|this is|call me)\s+(.+)/iu],
  ja: [
    /(?:名前は|私は|わたしは|僕は|ぼくは)\s*(.+)/u,
    new RegExp(`(?:^|${END_OF_WORD})([^をがはに\\s、。]{1,12}?)(?:です|と申します|といいます|と言います)`, 'u'),
  ],
  ko: [
    /(?:이름은|저는|나는|전)\s+(.+)/u,
    new RegExp(`(?:^|${END_OF_WORD})(\\S{1,10}?)(?:입니다|이에요|예요|이라고|라고)`, 'u'),
  ],
  zh: [/(?:我叫|我的名字是|我的名字叫|叫我|我是)\s*(.+)/u],
}

/** What follows a name in its sentence. */
const NAME_STOP = new RegExp(
  [
    '[,.;:!?、。，！？]',
    String.raw`\s+(?:and|but|from|here|speaking|i|yes|yeah|ok|okay|sure)(?!\p{L})`,
    'です|と申します|といいます|と言います',
    '입니다|이에요|예요|이라고|라고',
  ].join('|'),
  'iu',
)

const QUOTATION_MARKS = /[“”"«»„]/g
const UNSPACED = new Set(['ja', 'zh', 'ko'])

/** Empty when no name is said. An engine that writes no capitals does not show where a name ends, so it gives one word. */
export function suggestNameFromIntro(text: string, language: string | null | undefined): string {
  const base = language?.toLowerCase().split(/[-_]/)[0] || 'en'
  const heard = text.replace(QUOTATION_MARKS, ' ').trim()
  const isLowerCase = /\p{Ll}/u.test(heard) && !/\p{Lu}/u.test(heard)
  for (const introduction of INTRODUCTIONS[base] ?? INTRODUCTIONS.en ?? []) {
    const words = introduction.exec(heard)?.[1]?.split(NAME_STOP)[0]?.trim().split(/\s+/) ?? []
    const name = UNSPACED.has(base) ? unspacedName(words) : spacedName(words, isLowerCase ? 1 : 3, base)
    if (name) return name
  }
  return ''
}

export function capitalize(word: string, language: string): string {
  return word.charAt(0).toLocaleUpperCase(language) + word.slice(1)
}

function unspacedName([word = '']: string[]): string {
  return word.replace(/(?:さん|씨)$/u, '').slice(0, 20)
}

function spacedName(words: string[], most: number, language: string): string {
  const end = words.findIndex((word) => !/^\p{L}/u.test(word))
  const name = words.slice(0, Math.min(most, end < 0 ? most : end))
  return name
    .map((word) => capitalize(word, language))
    .join(' ')
    .slice(0, 60)
}
