/** Finds a spoken yes, for the question whether a person's voice may be kept. Refusals are the caller's to check. */

export const YES = {
  ar: ['نعم', 'أجل', 'موافق', 'موافقة', 'أوافق', 'حسنا', 'بالتأكيد'],
  da: ['ja', 'gerne', 'selvfølgelig', 'i orden', 'okay'],
  de: ['ja', 'gerne', 'gern', 'einverstanden', 'in ordnung', 'natürlich', 'okay'],
  en: ['yes', 'yeah', 'yep', 'sure', 'okay', 'ok', 'of course', 'i agree', "i'm happy for", "that's fine", 'go ahead'],
  es: ['sí', 'claro', 'vale', 'de acuerdo', 'acepto', 'por supuesto'],
  fi: ['kyllä', 'joo', 'sopii', 'suostun', 'totta kai'],
  fr: ['oui', "d'accord", 'bien sûr', "j'accepte", 'volontiers'],
  hi: ['हाँ', 'हां', 'ठीक है', 'ज़रूर', 'सहमत'],
  id: ['ya', 'iya', 'boleh', 'setuju', 'tentu'],
  it: ['sì', 'certo', 'va bene', "d'accordo", 'accetto'],
  ja: ['はい', 'いいです', '同意します', 'もちろん'],
  ko: ['네', '예', '좋아요', '좋습니다', '동의합니다'],
  nb: ['ja', 'gjerne', 'selvfølgelig', 'greit', 'okay'],
  nl: ['ja', 'akkoord', 'natuurlijk', 'prima', 'dat is goed', 'oké'],
  pl: ['tak', 'zgadzam się', 'oczywiście', 'dobrze', 'jasne'],
  pt: ['sim', 'claro', 'concordo', 'aceito', 'tudo bem'],
  ru: ['да', 'конечно', 'согласен', 'согласна', 'хорошо'],
  sv: ['ja', 'gärna', 'visst', 'självklart', 'okej'],
  tr: ['evet', 'tamam', 'olur', 'tabii', 'kabul ediyorum'],
  zh: ['好', '是的', '可以', '同意', '愿意'],
}

export type InPersonLanguage = keyof typeof YES

/** Greetings that hold a yes word and say nothing about consent. They match lower-case text. */
export const GREETINGS: Partial<Record<InPersonLanguage, RegExp[]>> = {
  de: [/\bja,? (?:hallo|guten (?:tag|morgen|abend))/g],
  es: [/(?:hola,? )?¿sí\?/g],
  pt: [/(?:olá|oi|bom dia|boa tarde|boa noite),? tudo bem/g, /tudo bem(?:\?| com você)/g],
  zh: [/(?:你们?|您|大家|早上|上午|中午|下午|晚上|老师)好/g],
}

/**
 * Sentences in these languages run on without spaces, so a yes usually touches other letters and a
 * word boundary would hide it.
 */
const UNSPACED_LANGUAGES: InPersonLanguage[] = ['ja', 'zh']
/**
 * Marks (\p{M}) belong to a word too, such as the vowel signs of Hindi. `\b` knows only ASCII
 * letters, so it would not do for most of these languages.
 */
const WORD_CHARACTER = '[\\p{L}\\p{M}\\p{N}]'

const YES_PATTERNS = Object.fromEntries(
  Object.entries(YES).map(([language, phrases]) => {
    // Phrases go in unescaped, so one with a character like `?` or `.` would change the pattern.
    const anyPhrase = `(?:${phrases.join('|')})`
    const isUnspaced = UNSPACED_LANGUAGES.includes(language as InPersonLanguage)
    // In "yesterday" the `t` after `yes` fails the lookahead. Without the `g` flag, `test` keeps
    // no position between calls, so the patterns can be shared.
    return [
      language,
      new RegExp(isUnspaced ? anyPhrase : `(?<!${WORD_CHARACTER})${anyPhrase}(?!${WORD_CHARACTER})`, 'u'),
    ]
  }),
) as Record<InPersonLanguage, RegExp>

export function yesRe(language: InPersonLanguage): RegExp {
  return YES_PATTERNS[language]
}

/**
 * Greetings of all the given languages are cut before any language is tested. An empty list of
 * languages gives false.
 */
export function holdsYesPhrase(heard: string, languages: InPersonLanguage[]): boolean {
  // The phrases are in lower case with straight apostrophes, so the text is brought to that form
  // first. "你好，好的" loses only 你好, and the 好 of 好的 still counts. The space put in keeps the words
  // on either side apart.
  const text = languages
    .flatMap((language) => GREETINGS[language] ?? [])
    .reduce((rest, greeting) => rest.replace(greeting, ' '), heard.toLowerCase().replaceAll('’', "'"))
  return languages.some((language) => yesRe(language).test(text))
}
