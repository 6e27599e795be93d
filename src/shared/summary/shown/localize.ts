/**
 * Puts the fixed English words of a stored sentiment or list of action items into the language of the interface.
 * Only what is drawn changes: parsers find the stored sections by their English words.
 */
import { collapseSpaces } from '../answer-text'
import { plainInline } from './inline-marks'
import { isEnglishOnly, type SentimentLabels, sentimentLabelsOf } from './sentiment-labels'

type Field = keyof SentimentLabels

/**
 * The keys of this and the next two tables are written as comparable returns them: lower case,
 * with single spaces.
 */
const RATINGS: Record<string, Field> = {
  'very positive': 'veryPositive',
  positive: 'positive',
  mixed: 'mixed',
  neutral: 'neutral',
  negative: 'negative',
  'very negative': 'veryNegative',
}
const HEADINGS: Record<string, Field> = {
  'overall sentiment': 'overallSentiment',
  'notable sentiments': 'notableSentiments',
}
const FIELD_LABELS: Record<string, Field> = {
  'key factors': 'keyFactors',
  'tone changes': 'toneChanges',
  'by topic': 'byTopic',
  'by participant': 'byParticipant',
}

/**
 * The closing group takes optional hashes and spaces, so that they can be put back behind a
 * translated heading.
 */
const HEADING_LINE = /^(\s*#{1,6}\s+)(.+?)(\s*#*\s*)$/
const RATING_LINE = /^(\s*(?:[-*+]\s+)?)\*\*Rating:\*\*\s*(\S.*?)\s*$/i
const FIELD_LABEL = /\*\*([^*]+?)(?::\*\*|\*\*\s*:)/g
/** `- **Budget:** Positive - a comment`, `- Kim: [Mixed]` */
const ITEM_RATING =
  /^(\s*[-*+]\s+(?:\*\*[^*]+?(?::\*\*|\*\*\s*:)|[^:*]+:)\s*)\[?(very positive|positive|mixed|neutral|negative|very negative)\]?(?=\s*(?:$|[-–—]))/i

/** The value of the first rating, in English unless a language is given. */
export function sentimentRating(markdown: string | null | undefined, language?: string): string | null {
  // The space after the label may include a newline, so a rating on the line below its label is
  // found too.
  const [, value = ''] = /\*\*(?:Rating|Sentiment):\*\*\s*(.*)/i.exec(markdown ?? '') ?? []
  const rating = withoutBrackets(plainInline(value))
  if (!rating) return null
  return language === undefined ? rating : sentimentValueLabel(rating, language)
}

function sentimentValueLabel(value: string, language: string): string {
  const rating = withoutBrackets(value)
  const field = RATINGS[comparable(rating)]
  // A rating outside the table is shown in the model's own words, without its brackets.
  return field ? sentimentLabelsOf(language)[field] : rating
}

export function localizeSentimentMarkdown(markdown: string, language: string): string {
  // The pattern matches one line at a time and skips empty ones, which leaves the line breaks
  // untouched.
  return markdown.replace(/.+/g, (line) => localizeSentimentLine(line, language))
}

function localizeSentimentLine(line: string, language: string): string {
  const [, marks, heading = '', tail = ''] = HEADING_LINE.exec(line) ?? []
  const labels = sentimentLabelsOf(language)
  if (marks) {
    // "(if applicable)" is an instruction from the prompt, not content, so it goes in English as
    // well. That is why headings are handled before the return for English.
    const text = heading.replace(/\s*\(if applicable\)/i, '')
    const field = HEADINGS[comparable(text)]
    return marks + (field && !isEnglishOnly(language) ? labels[field] : text) + tail
  }
  if (isEnglishOnly(language)) return line
  const [, lead, rating = ''] = RATING_LINE.exec(line) ?? []
  // The label is dropped and the value becomes bold: "**Rating:** Mixed" turns into "**Mitigé**"
  // in French. Marks inside the value are removed first, or the asterisks would double. The lead
  // is an empty string when there is no bullet, hence the test against undefined.
  if (lead !== undefined) return `${lead}**${sentimentValueLabel(plainInline(rating), language)}**`
  // An item's rating is translated only when the line ends or a dash follows. "- Kim: Positive"
  // changes, but "- Kim: Positive about the roof" stays.
  return line
    .replace(FIELD_LABEL, (whole, label: string) => {
      const field = FIELD_LABELS[comparable(label)]
      return field ? `**${labels[field]}:**` : whole
    })
    .replace(ITEM_RATING, (_whole, item: string, value: string) => item + sentimentValueLabel(value, language))
}

/** Also leaves out what says nothing: the section's heading, "Unassigned" and "Not specified". */
export function localizeActionItemsMarkdown(markdown: string, language: string): string {
  // These removals look for the English words, so they have to run before the translation below.
  // They apply to English too. A due date is removed with the bar before it, and a priority behind
  // it keeps its own bar.
  const shown = markdown
    .replace(/^\s*#{1,6}\s+action items?\b.*\n?/gim, '')
    .replace(/[^\S\n]*\|\s*\**Due:?\**:?\s*Not specified\.?(?=\s*(?:\||$))/gim, '')
    .replace(/^(\s*[-*+]\s+)\*\*Unassigned(?::\*\*|\*\*\s*:)\s*/gim, '$1')
  if (isEnglishOnly(language)) return shown

  const labels = sentimentLabelsOf(language)
  // Words other than high and low, in whatever case, get the medium label.
  const priorityWord = (word: string) =>
    ({ high: labels.priorityHigh, low: labels.priorityLow })[word.toLowerCase()] ?? labels.priorityMedium
  return shown
    .replace(/\|(\s*)Due:/gi, (_whole, space: string) => `|${space}${labels.due}:`)
    .replace(
      /\|(\s*)Priority:\s*(\p{L}+)/giu,
      (_whole, space: string, word: string) => `|${space}${labels.priority}: ${priorityWord(word)}`,
    )
    .replace(/↳ Context:/g, () => `↳ ${labels.context}:`)
}

function withoutBrackets(value: string): string {
  return value.trim().replace(/^\[/, '').replace(/\]$/, '').trim()
}

function comparable(text: string): string {
  return collapseSpaces(text).toLowerCase()
}
