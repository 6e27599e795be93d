/** Evens out what small models do to the layout of the combined summary. What it does not recognise stays. */
import { collapseSpaces, unquote, withoutCodeFence, withoutThoughts } from './answer-text'
import { type SectionName, sectionNameOf } from './parse'
import { normaliseBullets, polishSummary } from './polish-summary'
import { polishTopics } from './topics'

const NAME_MAX = 60
const RATINGS = ['Very positive', 'Positive', 'Mixed', 'Neutral', 'Negative', 'Very negative']

const NAME_TAIL_RE = /\s+(?:meeting(?: notes| transcript| summary)?|transcript|recording|summary)$/i
const SHORTEST_CUT_NAME = 20

const POLISH: Record<SectionName, (body: string) => string> = {
  oneLiner: polishOneLinerSection,
  name: (body) => body.replace(/(\*\*Name:\*\*)(.+)/i, (_, label, name) => `${label} ${polishSuggestedName(name)}`),
  summary: polishSummary,
  topics: polishTopics,
  sentiment: polishSentiment,
  actionItems: normaliseBullets,
}

/**
 * Line endings are unified before anything is split, since the patterns below look for a bare
 * newline. An answer that is empty after cleaning comes back raw.
 */
export function polishLocalSummaryOutput(raw: string): string {
  const text = withoutCodeFence(withoutThoughts(raw).replaceAll('\r\n', '\n'))
  if (!text.trim()) return raw
  // The split takes the newline before each "# " and the join puts it back. A "## " heading stays
  // inside its section.
  const polished = text
    .split(/\n(?=# )/)
    .map(polishSection)
    .join('\n')
  return `${polished.replace(/\n{3,}/g, '\n\n').trim()}\n`
}

export function polishSuggestedName(raw: string): string {
  const stem = unquote(raw).replace(/\.(?:txt|md|docx?|pdf|mp3|mp4|m4a|wav|webm)$/i, '')
  // A name that has spaces keeps its hyphens and loses only underscores; "budget-review_may" has
  // none, so both become spaces.
  const words = collapseSpaces(stem.replace(/\s/.test(stem) ? /_+/g : /[-_]+/g, ' ')).replace(/[. ]+$/, '')
  const shortened = words.replace(NAME_TAIL_RE, '')
  // The tail goes only if two words or more remain: "Oak roof meeting notes" becomes "Oak roof",
  // but "Budget meeting" stays whole.
  const name = shortened.includes(' ') ? shortened : words
  if (name.length <= NAME_MAX) return name
  // A space at index 60 still counts, so a word that ends exactly at the limit is kept. If the
  // last space is at 20 or before, the name is cut inside a word.
  const lastSpace = name.lastIndexOf(' ', NAME_MAX)
  return name.slice(0, lastSpace > SHORTEST_CUT_NAME ? lastSpace : NAME_MAX).replace(/[\s,;:–—-]+$/, '')
}

function polishSection(section: string): string {
  const [heading = '', ...lines] = section.split('\n')
  // Text before the first "# " heading is left alone.
  if (!heading.startsWith('# ')) return section
  const name = sectionNameOf(heading.slice(2))
  const body = lines.join('\n')
  return `${heading.trimEnd()}\n${name ? POLISH[name](body) : body}`
}

function polishOneLinerSection(body: string): string {
  return body.replace(/^[ \t]*-?[ \t]*\*\*One-liner:\*\*(.+)/im, (_, value: string) => {
    const sentence = unquote(value)
    // The full stop is added only after a letter, a digit or a closing bracket, so a question
    // keeps its own mark.
    return `- **One-liner:** ${sentence}${/[\p{L}\d)]$/u.test(sentence) ? '.' : ''}`
  })
}

function polishSentiment(body: string): string {
  return normaliseBullets(body).replace(/\*\*Rating:\*\*(.+)/, (line, value: string) => {
    const given = value
      .replace(/[[\]*_.]/g, '')
      .trim()
      .toLowerCase()
    // "[positive]." is compared as "positive" and written back as "Positive". A rating with a
    // comment behind it matches nothing, and its line stays.
    const rating = RATINGS.find((known) => known.toLowerCase() === given)
    return rating ? `**Rating:** ${rating}` : line
  })
}
