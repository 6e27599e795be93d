/** The word lists in `packs/`. A file is named after its subject and language; one without a language is for all. */

import {
  EVERY_LANGUAGE,
  isTermPackFamily,
  TERM_PACK_FAMILIES,
  type TermPackSubject,
  type TermPackVersion,
} from '@shared/cloud/term-packs'

export interface Pack extends TermPackVersion {
  family: TermPackSubject
  terms: { term: string; category: string; explanation: string }[]
}

const EXAMPLES = 3
const UPDATED = '2026-12-28'

const files = import.meta.glob<string>('./packs/*.txt', { query: '?raw', import: 'default', eager: true })

export const PACKS: readonly Pack[] = Object.entries(files)
  .map(([path, text]) => readPack(path, text))
  .sort((a, b) => TERM_PACK_FAMILIES.indexOf(a.family) - TERM_PACK_FAMILIES.indexOf(b.family))

/** The version for recordings in that language. */
export function findPack(family: TermPackSubject, language: string): Pack | undefined {
  return PACKS.find((pack) => pack.family === family && [language, EVERY_LANGUAGE].includes(pack.lang))
}

function readPack(path: string, text: string): Pack {
  const [family, lang = EVERY_LANGUAGE] = path.slice('./packs/'.length, -'.txt'.length).split('.')
  if (!isTermPackFamily(family)) throw new Error(`${path} is not named after a subject`)
  const terms = readTerms(text)
  const firstOfEach = terms.filter(({ category }, index) => category !== terms[index - 1]?.category)
  return {
    id: lang === EVERY_LANGUAGE ? family : `${family}-${lang}`,
    family,
    lang,
    region: null,
    updated: UPDATED,
    termCount: terms.length,
    examples: firstOfEach.slice(0, EXAMPLES).map(({ term }) => term),
    terms,
  }
}

/** `# category`, and under it a line for each word: `term: explanation`. */
function readTerms(text: string): Pack['terms'] {
  let category = ''
  return text.split('\n').flatMap((line) => {
    if (line.startsWith('# ')) category = line.slice(2)
    const [, term, explanation] = line.match(/^(?!# )(.+?): (.+)$/) ?? []
    return term && explanation ? { term, explanation, category } : []
  })
}
