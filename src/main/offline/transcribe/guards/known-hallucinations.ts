/** Recognises what whisper writes on silence, having learnt from subtitles. People say some of it too: callers check the audio. */

const CREDITS = [
  'Sous-titrage Société Radio-Canada',
  "Sous-titrage ST' 501",
  'Sous-titrage FR 2021',
  "Sous-titres réalisés par la communauté d'Amara.org",
  "Sous-titres réalisés para la communauté d'Amara.org",
  'Subtitles by the Amara.org community',
  'Transcription by CastingWords',
  'Untertitel der Amara.org-Community',
  'Untertitelung aufgrund der Amara.org-Community',
  ...['2017', '2018', '2020', '2021'].flatMap((year) => [
    `Untertitel im Auftrag des ZDF, ${year}`,
    `Untertitel im Auftrag des ZDF für funk, ${year}`,
    `Untertitelung des ZDF, ${year}`,
  ]),
  'Ondertiteld door de Amara.org gemeenschap',
  'Ondertitels ingediend door de Amara.org gemeenschap',
  'Subtítulos realizados por la comunidad de Amara.org',
  'Sottotitoli creati dalla comunità Amara.org',
  'Sottotitoli e revisione a cura di QTSS',
  'Legendas pela comunidade Amara.org',
  'Napisy stworzone przez społeczność Amara.org',
  'Danske tekster af Jesper Buhl Scandinavian Text Service 2018',
  'Субтитры сделал DimaTorzok',
  'Altyazı M.K.',
  '字幕由Amara.org社区提供',
]

const SHORT_PHRASES = [
  'Thank you.',
  'Thank you very much.',
  'Thanks for watching.',
  'Thank you for watching.',
  'Please subscribe.',
  'Bye.',
  'you',
  'Merci.',
  "Merci d'avoir regardé cette vidéo.",
  'Vielen Dank.',
  'Danke fürs Zuschauen.',
  'Bedankt voor het kijken.',
  'Gracias.',
  'Gracias por ver el video.',
  'Grazie.',
  'Obrigado.',
  'Продолжение следует...',
  'ご視聴ありがとうございました',
  '시청해주셔서 감사합니다',
  '谢谢观看',
]

const FOLDED_CREDITS = new Set(CREDITS.map(foldHallucinationText))
const FOLDED_ALL = [...FOLDED_CREDITS, ...SHORT_PHRASES.map(foldHallucinationText)]
const LONGEST_CREDIT = Math.max(...Array.from(FOLDED_CREDITS, (credit) => credit.length))
const MAX_FOLDED_LENGTH = 400

/** Indexes of words; `to` is the first one after the run. */
interface CreditRun {
  from: number
  to: number
}

/** Letters and digits only, so a phrase folds to the same as its words one after the other. */
function foldHallucinationText(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '')
}

/** Whether the text is one or more known phrases and nothing else. */
export function isKnownHallucinationText(text: string): boolean {
  const folded = foldHallucinationText(text)
  if (!folded || folded.length > MAX_FOLDED_LENGTH) return false
  const reachable = new Set([0])
  // The loop also visits what it adds.
  for (const position of reachable) {
    for (const phrase of FOLDED_ALL) if (folded.startsWith(phrase, position)) reachable.add(position + phrase.length)
  }
  return reachable.has(folded.length)
}

export function findCreditPhraseRuns(words: { text: string }[]): CreditRun[] {
  const folded = words.map(({ text }) => foldHallucinationText(text))
  const runs: CreditRun[] = []
  for (let from = 0; from < folded.length; ) {
    const to = endOfLongestCredit(folded, from)
    if (to) runs.push({ from, to })
    from = to ?? from + 1
  }
  return runs
}

function endOfLongestCredit(folded: string[], from: number): number | null {
  let end: number | null = null
  let phrase = ''
  for (let index = from; index < folded.length && phrase.length <= LONGEST_CREDIT; index++) {
    phrase += folded[index]
    if (FOLDED_CREDITS.has(phrase)) end = index + 1
  }
  return end
}
