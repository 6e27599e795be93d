/** Whether somebody types words to find, or asks something. In every language of the application. */
import { foldAccents } from '@shared/text/fold'

/** What a question begins with. */
const FIRST_WORDS = `
  who whom whose what when where which why how is are was were do does did can could will would should has have summarize
  summarise explain tell
  wer wem wen was wann wo warum wieso weshalb wie welche welcher welches ist sind waren hat haben kann wird fasse
  qui que quoi quand où pourquoi comment combien quel quelle quels quelles est est-ce qu'est-ce a-t-il résume
  quién quiénes qué cuándo dónde cómo cuánto cuántos cuál cuáles resume resumen
  quem quando onde como quanto quantos qual quais resuma
  chi che cosa dove perché quanto quale quali riassumi
  wie wat wanneer waar waarom hoe welke is zijn heeft
  hvem hvad hvornår hvor hvorfor hvordan hvilken hvilke er har
  hva når hvilket hvilke
  vem vad när var varför hur vilken vilka är
  kuka mitä mikä milloin missä miksi miten kuinka onko
  kto co kiedy gdzie dlaczego jak jaki jaka jakie czy
  nerede neden niçin nasıl hangi kaç
  siapa apa kapan mana mengapa kenapa bagaimana berapa apakah
  кто что когда где почему зачем как какой какая какие сколько чем
  من ما ماذا متى أين لماذا كيف هل كم
  क्या कौन कब कहाँ क्यों कैसे कितना कितने
  누가 무엇 무엇을 뭐 언제 어디 어디서 왜 어떻게 얼마나`

const FIRST_PAIRS = ['por que', 'por qué', 'de quoi', 'à qui', 'di cosa', 'di che', 'om hva', 'о чем', 'di mana']

/** What some languages put at the end. */
const LAST_WORDS = `mi mı mu mü misin हैं है था थी थे क्या`

/** Anywhere in a text without spaces. */
const MARKERS =
  /什么|什麼|怎么|怎麼|为什么|為什麼|谁|誰|哪|多少|几时|是否|吗|嗎|何|いつ|どこ|なぜ|どう|どの|どれ|いくら|क्या|कौन|कब|कहाँ|क्यों|कैसे/u
const ENDINGS = /(?:呢|吧|か|かな|の|까|나요|가요|니|어요|죠)$/u

const CJK = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/gu
const UNSPACED_OR_HINDI = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u0900-\u097f]/u

/** Nobody searches for so many words. */
const MIN_WORDS = 6
const MIN_CJK_CHARS = 12

const wordsOf = (list: string) => new Set(list.trim().split(/\s+/).map(foldAccents))
const firstWords = wordsOf(FIRST_WORDS)
const lastWords = wordsOf(LAST_WORDS)
const firstPairs = new Set(FIRST_PAIRS.map(foldAccents))

export function looksLikeQuestion(typed: string): boolean {
  const text = typed.normalize('NFC').trim()
  if (/[?？؟]$/.test(text) || text.startsWith('¿')) return true
  if (/^["“«]/.test(text)) return false

  const words = foldAccents(text)
    .split(/\s+/)
    .map((word) => word.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}\p{M}'’-]+$/gu, ''))
    .filter(Boolean)
  if (words.length >= 2) {
    const [first = '', second = ''] = words
    if ([first, first.split(/['’]/)[0] ?? ''].some((word) => firstWords.has(word))) return true
    if (firstPairs.has(`${first} ${second}`) || lastWords.has(words.at(-1) ?? '')) return true
  }
  if (words.length >= MIN_WORDS) return true
  if (text.length >= 3 && UNSPACED_OR_HINDI.test(text) && (MARKERS.test(text) || ENDINGS.test(text))) return true
  return (text.match(CJK)?.length ?? 0) >= MIN_CJK_CHARS
}
