/** Ready-made word lists for a subject. The service picks the version that fits the language of the recordings. */

export const TERM_PACK_FAMILIES = [
  'audiology',
  'hearing-tech',
  'doctor-visit',
  'technology-and-brands',
  'business-meetings',
  'legal',
  'finance',
  'hr',
] as const

export type TermPackSubject = (typeof TERM_PACK_FAMILIES)[number]

export function isTermPackFamily(id: unknown): id is TermPackSubject {
  return TERM_PACK_FAMILIES.some((family) => family === id)
}

/** A pack for every language has this as its `lang`. */
export const EVERY_LANGUAGE = '*'

/** `GET /preferences/term-packs`, and the reply to every switch. */
export interface TermPacksOverview {
  available: boolean
  language: string
  region: string | null
  families: TermPackFamily[]
  budget: TermPackBudget
  /** The person's own terms that an enabled pack has too, in lower case. */
  alsoInPack: string[]
}

export interface TermPackFamily {
  family: TermPackSubject
  enabled: boolean
  allLanguages: boolean
  /** Null when the subject has no version in the language of the recordings. */
  pack: TermPackVersion | null
  languages: { lang: string; region: string | null; packId: string }[]
  hiddenCount: number
  suggested: boolean
}

export interface TermPackVersion {
  id: string
  lang: string
  region: string | null
  termCount: number
  examples: string[]
  updated: string
}

/** How many words one recording listens for, and whose they are. */
export interface TermPackBudget {
  maxChars: number
  unitChars: number
  own: WordShare
  learned: WordShare
  shared: WordShare
  packs: WordShare & { waiting: number; waitingSample: string[] }
  topicChars: number
  freeChars: number
  capacityWords: number
  liveKeytermsMax: number
}

export interface WordShare {
  count: number
  chars: number
}

/** `GET /preferences/term-packs/:packId` */
export interface TermPackDetail {
  id: string
  family: TermPackSubject
  lang: string
  region: string | null
  version: string
  updated: string
  termCount: number
  enabled: boolean
  explanationLanguage: string
  sources: TermPackSource[]
  attribution: string[]
  licenceNotes: string
  terms: PackTerm[]
}

export interface TermPackSource {
  name: string
  url?: string
  licence?: string
  use?: string
}

export interface PackTerm {
  term: string
  category: string
  kind: string
  explanation: string
  lang?: string
  /** The person does not want this word. */
  hidden: boolean
}

/** `PUT /preferences/term-packs/families/:family` */
export interface TermPackSwitch {
  enabled: boolean
}

/** `PUT /preferences/term-packs/:packId/hidden` */
export interface HiddenPackWord {
  word: string
  hidden: boolean
}

export interface HiddenPackWords {
  packId: string
  /** In lower case. */
  hidden: string[]
}
