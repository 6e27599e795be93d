import type { PageAccent } from '@renderer/components/page/PageIcon'
import type { MessageKey } from '@renderer/lib/i18n'
import type { KBArticle } from '@shared/cloud/support'
import { Ellipsis, FileText, Laptop, Lock, type LucideIcon, MessageCircle, Mic, Rocket, UserRound } from 'lucide-react'
import type { helpCenterWords } from './words'

interface Category {
  icon: LucideIcon
  accent: PageAccent
  labelKey: MessageKey<typeof helpCenterWords>
}

/** In the order of the cards. */
export const CATEGORY_CONFIG = {
  'getting-started': { icon: Rocket, accent: 'orange', labelKey: 'helpCategoryGettingStarted' },
  recording: { icon: Mic, accent: 'rose', labelKey: 'helpCategoryRecording' },
  transcripts: { icon: FileText, accent: 'blue', labelKey: 'helpCategoryTranscripts' },
  ask: { icon: MessageCircle, accent: 'violet', labelKey: 'helpCategoryAsk' },
  people: { icon: UserRound, accent: 'emerald', labelKey: 'helpCategoryPeople' },
  'local-mode': { icon: Laptop, accent: 'cyan', labelKey: 'helpCategoryLocalMode' },
  account: { icon: Lock, accent: 'amber', labelKey: 'helpCategoryAccount' },
  other: { icon: Ellipsis, accent: 'slate', labelKey: 'helpCategoryOther' },
} satisfies Record<string, Category>

export type CategoryKey = keyof typeof CATEGORY_CONFIG
export const CATEGORY_KEYS = Object.keys(CATEGORY_CONFIG) as CategoryKey[]

/** What a newer service calls otherwise is among the others. */
export function resolveCategory(key: string | null): CategoryKey {
  return CATEGORY_KEYS.find((known) => known === key) ?? 'other'
}

export function getCategoryConfig(key: string | null): Category {
  return CATEGORY_CONFIG[resolveCategory(key)]
}

/** An address names the article by its slug; older ones by its title. */
export function findArticle(articles: KBArticle[], slug: string): KBArticle | undefined {
  return articles.find((article) => article.slug === slug) ?? articles.find(({ title }) => slugify(title) === slug)
}

const WORDS_PER_MINUTE = 200

/** In whole minutes. */
export function estimateReadTime(content: string): number {
  return Math.max(1, Math.round(content.split(/\s+/).length / WORDS_PER_MINUTE))
}

export function slugify(text: string): string {
  return text
    .toLowerCase()
    .trim()
    .replace(/[^a-z0-9\s-]/g, '')
    .replace(/\s+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
}

interface ArticleHeading {
  id: string
  text: string
  level: 2 | 3
}

/** Headings in other scripts, and equal ones, are told apart by a number. */
export function extractHeadings(content: string): ArticleHeading[] {
  const taken = new Set<string>()
  return content.split('\n').flatMap((line) => {
    const [, signs = '', heading = ''] = /^(#{2,3})\s+(\S.*)$/.exec(line) ?? []
    if (!heading) return []
    const text = heading.replace(/[*_`]/g, '').trim()
    const base = text
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '')
    let id = base
    for (let number = 2; id === '' || taken.has(id); number += 1) id = `${base || 'heading'}-${number}`
    taken.add(id)
    return { id, text, level: signs.length === 2 ? 2 : 3 }
  })
}

/** The reader stands beside the list from this width of the page on. */
const HELP_READER_BESIDE_FROM = 1600

export const helpReaderBeside = (pageWidth: number) => pageWidth >= HELP_READER_BESIDE_FROM
